import { isUtf8 } from "node:buffer";
import { type Dirent, lstat as lstatWithCallback, type Stats } from "node:fs";
import { readdir, readFile, realpath, stat } from "node:fs/promises";
import { promisify } from "node:util";
import { errorCode } from "../../../shared/errors.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";

// Called for every file at every message, and several times cheaper than the one of "node:fs/promises".
const lstat = promisify(lstatWithCallback);

/** File systems round timestamps, so a file younger than this can change again without a new one. */
const timestampPrecisionMs = 2_000;

const byName = new Intl.Collator();

export interface Folder {
  readonly realPath: string;
  /** Sorted by name. */
  readonly entries: readonly Dirent[];
}

/** Returns undefined for a folder that is missing or can't be read. */
export async function openFolder(path: string): Promise<Folder | undefined> {
  try {
    const [realPath, entries] = await Promise.all([realpath(path), readdir(path, { withFileTypes: true })]);
    return { realPath, entries: entries.sort((one, other) => byName.compare(one.name, other.name)) };
  } catch (error) {
    if (errorCode(error) === undefined) throw error;
    return undefined;
  }
}

export type FileResult<Parsed> =
  | { readonly kind: "parsed"; readonly value: Parsed }
  /** There is no regular file at the path. */
  | { readonly kind: "missing" }
  | { readonly kind: "unusable"; readonly reason: string };

/**
 * Reads skill and rule files, which may come with a repository: only regular UTF-8 files of a limited size
 * that lie in their folder. Each read checks the disk, but an unchanged file is not parsed again.
 */
export class InstructionFiles<Parsed> {
  private readonly cache = new Map<string, { readonly stamp: string; readonly result: FileResult<Parsed> }>();
  private readonly maxBytes: number;

  constructor(maxBytes: number) {
    this.maxBytes = maxBytes;
  }

  async read(folder: Folder, path: string, parse: (text: string) => Parsed): Promise<FileResult<Parsed>> {
    try {
      let status = await lstat(path);
      if (status.isSymbolicLink()) {
        const problem = await findLinkProblem(folder, path);
        if (problem) return { kind: "unusable", reason: problem };
        status = await stat(path);
      }
      return status.isFile() ? await this.readRegular(path, status, parse) : { kind: "missing" };
    } catch (error) {
      if (errorCode(error) === undefined) throw error;
      this.cache.delete(path);
      if (errorCode(error) === "ENOENT") return { kind: "missing" };
      return { kind: "unusable", reason: translate("core.skills.errors.unreadableFile") };
    }
  }

  private async readRegular(
    path: string,
    { ino, size, mtimeMs, ctimeMs }: Stats,
    parse: (text: string) => Parsed,
  ): Promise<FileResult<Parsed>> {
    if (size > this.maxBytes) {
      const reason = translate("core.instructionFiles.tooLarge", { size: this.maxBytes / 1000 });
      return { kind: "unusable", reason };
    }
    // Results hold translated warnings.
    const stamp = `${ino} ${size} ${mtimeMs} ${ctimeMs} ${currentLocale()}`;
    const cached = this.cache.get(path);
    if (cached?.stamp === stamp) return cached.result;

    const isSettled = Date.now() - ctimeMs > timestampPrecisionMs;
    const bytes = await readFile(path);
    const result: FileResult<Parsed> =
      isUtf8(bytes) && !bytes.includes(0)
        ? { kind: "parsed", value: parse(bytes.toString()) }
        : { kind: "unusable", reason: translate("core.instructionFiles.notUtf8") };
    if (isSettled) this.cache.set(path, { stamp, result });
    return result;
  }
}

/** Why a link is not followed; undefined for one that stays inside the folder. */
export async function findLinkProblem(folder: Folder, path: string): Promise<string | undefined> {
  const target = await realpath(path).catch(() => undefined);
  if (target === undefined) return translate("core.skills.errors.unreadableFile");
  return isInside(folder.realPath, target) ? undefined : translate("core.instructionFiles.linkOutside");
}
