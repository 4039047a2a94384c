import { readFile } from "node:fs/promises";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { AttachmentMeta } from "../../../shared/threads/thread-items.ts";
import { mediaDuration, pdfText, type RunTool } from "./media-facts.ts";

const mebibyte = 1024 ** 2;
const maxTextBytes = 2 * mebibyte;
const maxCharacters = 100_000;

export interface AttachedFile extends AttachmentMeta {
  /** Where it lies on this computer. */
  readonly path: string;
  /** Where the agent finds it, seen from its working folder. */
  readonly shownPath: string;
}

/** What the agent reads of an attached file: its content, or what it is and where. */
export async function describeAttachment(file: AttachedFile, run: RunTool): Promise<string> {
  const { kind, size, path } = file;
  const place = `path="${inQuotes(file.shownPath)}"`;
  const length = `size="${sizeText(size)}"`;
  if (kind === "text" && size <= maxTextBytes) {
    const text = decodeText(await readFile(path));
    if (text !== undefined) {
      const cut = text.length > maxCharacters ? ["…(kısaltıldı)"] : [];
      return [`<file ${place}>`, firstPart(text, maxCharacters), ...cut, "</file>"].join("\n");
    }
  }
  if (kind === "pdf") {
    const text = firstPart(await pdfText(path, run), maxCharacters);
    return text
      ? `<pdf ${place} ${length}>\n${text}\n</pdf>`
      : `<pdf ${place} ${length}>(metin çıkarılamadı; taranmış bir PDF olabilir)</pdf>`;
  }
  if (kind === "audio" || kind === "video") {
    const duration = await mediaDuration(path, run);
    return `<${kind} ${place} ${length}${duration && ` duration="${duration}"`} />`;
  }
  return `<attachment ${place} type="${kind}" ${length} />`;
}

export function sizeText(bytes: number): string {
  return bytes >= mebibyte
    ? `${(bytes / mebibyte).toFixed(1)} MB`
    : `${Math.max(1, Math.round(bytes / 1024))} KB`;
}

/** A file's name must not end the attribute that it stands in. */
const inQuotes = (text: string) =>
  text.replaceAll('"', "&quot;").replaceAll("\n", "&#10;").replaceAll("\r", "&#13;");

/** Returns undefined for content that is not text, whatever the file's name. */
function decodeText(bytes: Buffer): string | undefined {
  const mark = bytes.toString("latin1", 0, 2);
  if (mark === "\xff\xfe") return new TextDecoder("utf-16le").decode(bytes);
  if (mark === "\xfe\xff") return new TextDecoder("utf-16be").decode(bytes);
  if (bytes.includes(0)) return undefined;
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    // A legacy encoding, such as from Windows.
    return new TextDecoder("windows-1252").decode(bytes);
  }
}
