import { randomUUID } from "node:crypto";
import { access, constants, lstat, mkdir, readFile, rename, rmdir, unlink } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { errorCode } from "../../shared/errors.ts";
import { expandHome, isInside, realPathAllowingMissing } from "../../shared/node/paths.ts";
import { writeFileAtomic } from "../../shared/node/write-file.ts";

export interface EditOptions {
  /** By default nothing outside the working folder is read or written, whatever links lead there. */
  readonly allowOutside?: boolean;
  readonly abortSignal?: AbortSignal;
}

const maxBytes = 20 * 1024 * 1024;
const newFileMode = 0o666 & ~process.umask();
const byteOrderMark = Buffer.from("\ufeff");

// Several agents may edit one file: each edit starts from what the one before it left.
let lastEdit: Promise<unknown> = Promise.resolve();

/** Collects the edits that `prepare` makes, then carries out all of them or none. */
export function editFiles<T>(
  cwd: string,
  options: EditOptions,
  prepare: (edits: FileEdits) => Promise<T>,
): Promise<T> {
  const edit = lastEdit.then(async () => {
    const edits = new FileEdits(cwd, options);
    const result = await prepare(edits);
    options.abortSignal?.throwIfAborted();
    await edits.carryOut();
    return result;
  });
  lastEdit = edit.catch(() => {});
  return edit;
}

interface EditedFile {
  /** Identifies a file even where names differ only in case; absent for a new file. */
  readonly identity?: string;
  readonly isLink: boolean;
  readonly size: number;
  mode: number;
  /** What is on disk, once it was read. */
  before?: Buffer;
  after?: Buffer;
  isRemoved: boolean;
}

export class FileEdits {
  private readonly cwd: string;
  private readonly options: EditOptions;
  private readonly files = new Map<string, EditedFile>();

  constructor(cwd: string, options: EditOptions) {
    this.cwd = cwd;
    this.options = options;
  }

  async exists(path: string): Promise<boolean> {
    const file = await this.open(await this.locate(path), path);
    return !file.isRemoved && (file.identity !== undefined || file.after !== undefined);
  }

  /** The text with the edits so far, without a byte order mark. */
  async read(path: string): Promise<string> {
    if (!(await this.exists(path))) throw new Error(`${path} does not exist.`);
    const bytes = await this.load(await this.locate(path), path);
    try {
      return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    } catch {
      throw new Error(`${path} is not UTF-8 text. Editing it here would damage it; use a command instead.`);
    }
  }

  /** An existing file keeps its mode and its byte order mark. */
  async write(path: string, text: string): Promise<void> {
    const real = await this.locate(path);
    const file = await this.open(real, path);
    const old = file.identity || file.after ? await this.load(real, path) : undefined;
    const hasMark = old?.subarray(0, byteOrderMark.length).equals(byteOrderMark);
    file.after = Buffer.from(hasMark ? `\ufeff${text}` : text);
    file.isRemoved = false;
  }

  /** Of a link, the link itself is removed and not the file that it leads to. */
  async remove(path: string): Promise<void> {
    if (!(await this.exists(path))) throw new Error(`${path} does not exist.`);
    const file = await this.open(await this.locateEntry(path), path);
    file.isRemoved = true;
  }

  async move(from: string, to: string): Promise<void> {
    const place = await this.locateEntry(from);
    const newPlace = await this.locateEntry(to);
    const source = await this.open(place, from);
    const target = await this.open(newPlace, to);
    if (source.isLink) throw new Error(`${from} is a link; move it with a command.`);
    if (target.identity !== source.identity) {
      if (await this.exists(to)) throw new Error(`${to} exists already.`);
      // Deleted earlier in the same edit: it must come back if that fails.
      if (target.identity) await this.load(newPlace, to);
    }
    const content = await this.load(place, from);
    source.isRemoved = true;
    Object.assign(target, { after: content, mode: source.mode, isRemoved: false });
  }

  async carryOut(): Promise<void> {
    const undo: (() => Promise<unknown>)[] = [];
    const removed: string[] = [];
    try {
      // Removing comes first, so that a file can be moved to its own name in other letters.
      for (const [path, file] of this.files) {
        if (!file.isRemoved || !file.identity) continue;
        const aside = `${path}.${randomUUID().slice(0, 8)}.tmp`;
        await rename(path, aside);
        undo.push(() => rename(aside, path));
        removed.push(aside);
      }
      for (const [path, { isRemoved, before, after, mode }] of this.files) {
        if (isRemoved || !after || before?.equals(after)) continue;
        // Otherwise replacing the file would overwrite a write-protected one.
        if (before) await access(path, constants.W_OK);
        const topmost = await mkdir(dirname(path), { recursive: true });
        if (topmost) undo.push(() => removeFolders(dirname(path), topmost));
        await writeFileAtomic(path, after, mode);
        undo.push(() => (before ? writeFileAtomic(path, before, mode) : unlink(path)));
      }
    } catch (error) {
      for (const step of undo.reverse()) await step();
      throw new Error(`${(error as Error).message}. Nothing was changed.`, { cause: error });
    }
    for (const path of removed) await unlink(path);
  }

  private async open(path: string, name: string): Promise<EditedFile> {
    const known = this.files.get(path);
    if (known) return known;
    const file = await describeFile(path, name);
    this.files.set(path, file);
    return file;
  }

  private async load(path: string, name: string): Promise<Buffer> {
    const file = await this.open(path, name);
    if (file.after) return file.after;
    if (file.size > maxBytes) throw new Error(`${name} is too large to edit here; use a command instead.`);
    file.before = await readFile(path);
    file.after = file.before;
    return file.before;
  }

  private async locate(path: string): Promise<string> {
    return this.check(await realPathAllowingMissing(this.absolute(path)), path);
  }

  private async locateEntry(path: string): Promise<string> {
    const absolute = this.absolute(path);
    return this.check(join(await realPathAllowingMissing(dirname(absolute)), basename(absolute)), path);
  }

  private absolute(path: string): string {
    return resolve(this.cwd, expandHome(path));
  }

  private async check(real: string, path: string): Promise<string> {
    if (this.options.allowOutside || isInside(await realPathAllowingMissing(this.cwd), real)) return real;
    throw new Error(`${path} lies outside the working folder ${this.cwd}.`);
  }
}

async function describeFile(path: string, name: string): Promise<EditedFile> {
  const status = await lstat(path).catch((error: unknown) => {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  });
  if (!status) return { isLink: false, size: 0, mode: newFileMode, isRemoved: false };
  const isLink = status.isSymbolicLink();
  if (status.isDirectory()) throw new Error(`${name} is a folder.`);
  if (!isLink && !status.isFile()) throw new Error(`${name} is not a regular file.`);
  const identity = `${status.dev}:${status.ino}`;
  return { identity, isLink, size: status.size, mode: status.mode & 0o7777, isRemoved: false };
}

/** From the deepest folder up to the topmost one that was made; one that is in use by now stays. */
async function removeFolders(deepest: string, topmost: string): Promise<void> {
  try {
    for (let folder = deepest; isInside(topmost, folder); folder = dirname(folder)) await rmdir(folder);
  } catch (error) {
    if (errorCode(error) !== "ENOTEMPTY") throw error;
  }
}
