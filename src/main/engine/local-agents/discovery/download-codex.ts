/*
 * Installs one pinned release of Codex into a folder named after its version. The archive is
 * fetched and unpacked beside that folder, checked for a runnable program, and then renamed into
 * place, so an interrupted run leaves nothing that looks installed. Two runs for the same folder
 * and version would share their temporary paths and must not overlap.
 */
import { mkdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { canExecute } from "../../../../shared/node/find-program.ts";
import { runChild } from "../../../../shared/node/run-child.ts";
import { downloadFile } from "../../../core/download-file.ts";
import { type CodexRelease, codexProgramIn } from "./codex-releases.ts";

export interface CodexDownload {
  readonly release: CodexRelease;
  /** The address of a package registry. It need not be trusted, because the digest is pinned. */
  readonly registry: string;
  /** Holds a folder for each version. */
  readonly folder: string;
  readonly signal: AbortSignal;
  /** From 0 to 1; called only when the server announces the length. */
  onProgress(fraction: number): void;
}

const unpackTimeoutMs = 5 * 60_000;

export const downloadedCodexProgram = (folder: string, { version }: CodexRelease): string =>
  codexProgramIn(join(folder, version, "package"));

/** Whatever fails, no partial file stays behind. */
export async function downloadCodex(download: CodexDownload): Promise<void> {
  const { release, folder, signal } = download;
  if (await canExecute(downloadedCodexProgram(folder, release))) return;
  const target = join(folder, release.version);
  const archive = `${target}.tgz`;
  const unpacking = `${target}.unpacking`;
  const remove = (path: string) => rm(path, { recursive: true, force: true });
  try {
    await remove(unpacking);
    await mkdir(unpacking, { recursive: true, mode: 0o700 });
    await fetchArchive(download, archive);
    const args = ["-xzf", archive, "-C", unpacking];
    const { code, stderr } = await runChild(tarProgram(), args, { signal, timeoutMs: unpackTimeoutMs });
    // Exit code 0 isn't enough: an archive without this platform's program in the expected place
    // fails too.
    if (code !== 0 || !(await canExecute(codexProgramIn(join(unpacking, "package"))))) {
      throw new Error(`The archive of Codex could not be unpacked. ${stderr}`);
    }
    // A rename can't replace a folder with content, and one without a runnable program may be left
    // here.
    await remove(target);
    await rename(unpacking, target);
  } finally {
    // After a success `unpacking` has been renamed away; `force` lets the removal of a missing
    // path pass.
    await Promise.all([archive, unpacking].map(remove));
  }
}

function fetchArchive({ release, registry, signal, onProgress }: CodexDownload, path: string): Promise<void> {
  // The registry's form is base64, while the download compares hex: 64 bytes become 128 digits.
  const hex = Buffer.from(release.integrity.replace(/^sha512-/, ""), "base64").toString("hex");
  return downloadFile({
    url: `${registry.replace(/\/$/, "")}/${release.path}`,
    path,
    digest: { algorithm: "sha512", hex },
    signal,
    // Avoids a division by zero and caps the result: 150 bytes of an announced 100 give 1, not
    // 1.5.
    onProgress: (received, announced) => announced > 0 && onProgress(Math.min(1, received / announced)),
  });
}

const tarProgram = () =>
  process.platform === "win32"
    ? join(process.env.SystemRoot ?? "C:\\Windows", "System32", "tar.exe")
    : "/usr/bin/tar";
