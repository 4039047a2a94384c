import { createHash } from "node:crypto";
import { open, rename, rm } from "node:fs/promises";

export interface Download {
  readonly url: string;
  readonly path: string;
  /** Absent when only the digest is known. */
  readonly bytes?: number;
  readonly digest: { readonly algorithm: "sha256" | "sha512"; readonly hex: string };
  readonly signal: AbortSignal;
  /** `announcedBytes` is 0 when the server names no length. */
  onProgress(receivedBytes: number, announcedBytes: number): void;
}

/** What arrived is not the expected file. */
export class ChecksumError extends Error {}

/** The file appears at `path` only once its size and digest are right. A failure leaves nothing behind. */
export async function downloadFile(download: Download): Promise<void> {
  const partial = `${download.path}.part`;
  try {
    await receive(download, partial);
    download.signal.throwIfAborted();
    await rename(partial, download.path);
  } catch (error) {
    await rm(partial, { force: true });
    throw error;
  }
}

async function receive({ url, bytes, digest, signal, onProgress }: Download, path: string): Promise<void> {
  const file = await open(path, "w", 0o600);
  try {
    const hash = createHash(digest.algorithm);
    let receivedBytes = 0;
    const { chunks, announcedBytes } = await fetchBody(url, signal);
    for await (const chunk of chunks) {
      receivedBytes += chunk.length;
      if (bytes !== undefined && receivedBytes > bytes) break;
      hash.update(chunk);
      await file.writeFile(chunk);
      onProgress(receivedBytes, announcedBytes);
    }
    if (receivedBytes !== (bytes ?? receivedBytes) || hash.digest("hex") !== digest.hex) {
      throw new ChecksumError(`${url} has the wrong size or digest`);
    }
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Reads a small file into memory. Rejects as soon as more than `maxBytes` have arrived. */
export async function downloadBytes(url: string, maxBytes: number, signal: AbortSignal): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let receivedBytes = 0;
  for await (const chunk of (await fetchBody(url, signal)).chunks) {
    receivedBytes += chunk.length;
    if (receivedBytes > maxBytes) throw new Error(`${url} is larger than ${maxBytes} bytes`);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

async function fetchBody(url: string, signal: AbortSignal) {
  const { ok, status, body, headers } = await fetch(url, { signal });
  const announcedBytes = Number(headers.get("content-length"));
  // The DOM's type of a stream lacks the iterator that Node has.
  if (ok && body) return { chunks: body as unknown as AsyncIterable<Uint8Array>, announcedBytes };
  await body?.cancel();
  throw new Error(`${url} responded with status ${status}`);
}
