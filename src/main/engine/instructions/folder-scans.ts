import { isUtf8 } from "node:buffer";
import type { Dirent, Stats } from "node:fs";
import { lstat, readdir, readFile, realpath, stat } from "node:fs/promises";
import { errorCode } from "../../../shared/errors.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";
import { type FileStamps, type StampChecker, stampOf } from "./file-stamps.ts";

/** File systems round timestamps, so a file younger than this can change again without a new one. */
const timestampPrecisionMs = 2_000;

const byName = new Intl.Collator();

export type FileResult =
  | { readonly kind: "text"; readonly text: string }
  /** There is no regular file at the path. */
  | { readonly kind: "missing" }
  | { readonly kind: "unusable"; readonly reason: string };

export type LinkTarget =
  /** It lies inside the folder, where it is listed under its own name. */
  | { readonly kind: "own" }
  | { readonly kind: "other"; readonly path: string; readonly status: Stats }
  | { readonly kind: "unusable"; readonly reason: string };

interface Scan<Item> {
  readonly fingerprint: string;
  readonly files: FileStamps;
  readonly items: readonly Item[];
}

/**
 * Turns folders of skills or rules into lists. This happens for every message, so a list is reused while the
 * folder's entries and every file that was read for it are unchanged on the disk.
 */
export class FolderScans<Item> {
  private readonly scans = new Map<string, Scan<Item>>();
  private readonly checker: StampChecker;

  constructor(checker: StampChecker) {
    this.checker = checker;
  }

  /**
   * `role` tells different readings of one folder apart, and `project` names the project that brings it along.
   * A missing or unreadable folder has no items.
   */
  async scan(
    path: string,
    { role, project }: { readonly role: string; readonly project?: string },
    readEntry: (entry: Dirent, folder: FolderReader) => Promise<Item | undefined>,
  ): Promise<readonly Item[]> {
    const key = `${role} ${path}`;
    const previous = this.scans.get(key);
    const [realPath, isUnchanged] = await Promise.all([
      realpath(path).catch(ignoreSystemError),
      previous && this.checker.areCurrent(key, previous.files),
    ]);
    // Items hold translated warnings.
    const fingerprint = `${currentLocale()} ${realPath}`;
    if (isUnchanged && previous?.fingerprint === fingerprint) return previous.items;

    this.scans.delete(key);
    if (realPath === undefined) return [];
    const folder = new FolderReader(realPath, project && (await realpath(project)));
    // The folder's own stamp changes when an entry is added, removed or renamed.
    const listing = await folder.stamp(realPath).then(() => listFolder(realPath), ignoreSystemError);
    if (!listing) return [];
    const entries = listing.entries.sort((one, other) => byName.compare(one.name, other.name));
    const read = await Promise.all(entries.map((entry) => readEntry(entry, folder)));
    const items = read.filter((item) => item !== undefined);
    if (folder.isReusable) this.scans.set(key, { fingerprint, files: folder.files, items });
    return items;
  }
}

/**
 * Reads regular UTF-8 files of a limited size. They may come with a project, whose links could lead to private
 * files, so nothing outside of it is read. Links in the person's own folders are the person's: installers make
 * them.
 */
export class FolderReader {
  readonly realPath: string;
  /** With its links resolved. Undefined for the person's own folders. */
  private readonly project: string | undefined;
  /** Each path that was asked for, with its stamp at that time. */
  readonly files = new Map<string, string>();
  /** False when `files` can't tell whether the same reading would give the same result. */
  isReusable = true;

  constructor(realPath: string, project: string | undefined) {
    this.realPath = realPath;
    this.project = project;
  }

  /** Notes the path's present state. Call it before reading, so that a change in between is noticed. */
  async stamp(path: string): Promise<Stats> {
    this.files.set(path, stampOf(undefined));
    const status = await lstat(path);
    this.files.set(path, stampOf(status));
    if (Date.now() - status.ctimeMs < timestampPrecisionMs) this.isReusable = false;
    return status;
  }

  async read(path: string, maxBytes: number): Promise<FileResult> {
    try {
      let status = await this.stamp(path);
      if (status.isSymbolicLink()) {
        const link = await this.followLink(path);
        if (link.kind === "unusable") return link;
        status = await stat(path);
      }
      // The folder itself, or one on the way, may be a link as well.
      if (this.project && !this.mayRead(await realpath(path))) return this.refuseLink();
      if (!status.isFile()) return { kind: "missing" };
      if (status.size > maxBytes) {
        return {
          kind: "unusable",
          reason: translate("core.instructionFiles.tooLarge", { size: maxBytes / 1000 }),
        };
      }
      const bytes = await readFile(path);
      if (isUtf8(bytes) && !bytes.includes(0)) return { kind: "text", text: bytes.toString() };
      return { kind: "unusable", reason: translate("core.instructionFiles.notUtf8") };
    } catch (error) {
      if (errorCode(error) === "ENOENT") return { kind: "missing" };
      this.isReusable = false;
      return { kind: "unusable", reason: translate("core.skills.errors.unreadableFile") };
    }
  }

  async followLink(path: string): Promise<LinkTarget> {
    const target = await realpath(path).catch(ignoreSystemError);
    // A change of a linked folder shows in the files that are read there.
    const status = target === undefined ? undefined : await this.stamp(target).catch(ignoreSystemError);
    // Where a broken link leads, something may appear that no stamp tells of.
    if (!status) this.isReusable = false;
    if (target === undefined || !status)
      return { kind: "unusable", reason: translate("core.skills.errors.unreadableFile") };
    if (isInside(this.realPath, target)) return { kind: "own" };
    return this.mayRead(target) ? { kind: "other", path: target, status } : this.refuseLink();
  }

  private mayRead(realPath: string): boolean {
    return !this.project || (isInside(this.project, this.realPath) && isInside(this.realPath, realPath));
  }

  private refuseLink() {
    this.isReusable = false;
    return { kind: "unusable", reason: translate("core.instructionFiles.linkOutside") } as const;
  }
}

/** Returns undefined for a folder that is missing or can't be read. */
export async function listFolder(path: string) {
  try {
    const [realPath, entries] = await Promise.all([realpath(path), readdir(path, { withFileTypes: true })]);
    return { realPath, entries };
  } catch (error) {
    return ignoreSystemError(error);
  }
}

function ignoreSystemError(error: unknown): undefined {
  if (errorCode(error) === undefined) throw error;
}
