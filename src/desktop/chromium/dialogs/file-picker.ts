/*
 * Interprets the text in a dialog's path field and reads the file system for it. Both `look` and
 * `accept` first split the text into a folder and a name; `look` then lists the folder, while
 * `accept` decides what submitting the path means for the kind of dialog. The picker holds only
 * its options, so the page passes the folder it shows with every call. Failed file system calls
 * become results such as "missing" or undefined instead of rejections.
 */
import { mkdir, readdir, readFile, stat } from "node:fs/promises";
import { basename, dirname, extname, join, parse, resolve, sep } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { expandHome } from "../../../shared/node/paths.ts";
import type { FileFilter } from "../../desktop.ts";

export interface PickerOptions {
  readonly kind: "file" | "folder" | "save";
  readonly home: string;
  readonly filters: readonly FileFilter[];
}

/** What the dialog shows for the path in its field. */
export interface PickerView {
  /** Ends with a separator. */
  readonly folder: string;
  /** The part of the path after the folder. */
  readonly name: string;
  /**
   * Not narrowed by `name`: the list holds all entries of the folder that suit the dialog.
   */
  readonly entries: readonly PickerEntry[];
  readonly problem?: "missing" | "unreadable";
}

export interface PickerEntry {
  readonly name: string;
  /**
   * Also true for a link that leads to a folder.
   */
  readonly isFolder: boolean;
}

/** The result of pressing the dialog's main button. */
export type PickerOutcome =
  | { readonly kind: "picked"; readonly path: string }
  | { readonly kind: "replaces"; readonly path: string; readonly name: string }
  | { readonly kind: "enter"; readonly folder: string }
  | { readonly kind: "missing" };

/** The file system access behind a file dialog. */
export class FilePicker {
  private readonly options: PickerOptions;

  constructor(options: PickerOptions) {
    this.options = options;
  }

  /** A relative path is resolved against the folder that the dialog showed before. */
  async look(text: string, from: string): Promise<PickerView> {
    const { folder, name } = this.split(text, from);
    try {
      return { folder, name, entries: await this.list(folder) };
    } catch (error) {
      const code = errorCode(error);
      // ENOTDIR means that the path runs through a file, as in `notes.txt/x`, so there is no such
      // folder either. Other errors, such as a lack of permission, count as unreadable.
      const isMissing = code === "ENOENT" || code === "ENOTDIR";
      return { folder, name, entries: [], problem: isMissing ? "missing" : "unreadable" };
    }
  }

  async accept(text: string, from: string): Promise<PickerOutcome> {
    const { kind, filters } = this.options;
    const { folder, name } = this.split(text, from);
    const path = join(folder, name);
    const found = await kindOf(path);
    if (kind === "folder") return found === "folder" ? { kind: "picked", path } : { kind: "missing" };
    // Submitting a folder where a file is wanted opens it. In a save dialog this also keeps a
    // folder from being taken for a file to replace.
    if (found === "folder") return { kind: "enter", folder: withSeparator(path) };
    if (kind === "file") return found === "file" ? { kind: "picked", path } : { kind: "missing" };

    // From here on the dialog saves. The file itself may be absent, but its folder must exist,
    // since it isn't created here.
    if ((await kindOf(folder)) !== "folder") return { kind: "missing" };
    // Only the first extension of the first filter is ever added. "new" becomes `new.json`, while
    // "new.txt" and "v1.2" already have an extension and stay as they are.
    const extension = filters[0]?.extensions[0];
    const isComplete = extname(name) !== "" || extension === undefined;
    const target = isComplete ? path : `${path}.${extension}`;
    // `found` describes the path as typed. Once an extension has been added, the longer path needs
    // its own check, or an existing `2.json` would be overwritten without a question when "2" is
    // typed.
    const exists = isComplete ? found !== undefined : (await kindOf(target)) !== undefined;
    return exists
      ? { kind: "replaces", path: target, name: basename(target) }
      : { kind: "picked", path: target };
  }

  /** Returns the new folder, or undefined when it can't be created. */
  async createFolder(folder: string, name: string): Promise<string | undefined> {
    const path = join(folder, name);
    // `join` resolves ".." and inner separators, so comparing the parent refuses names that lead
    // elsewhere: "x/y" in `/home/u/` has the parent `/home/u/x`. The empty name needs its own test
    // because the root is its own parent.
    if (name === "" || dirname(path) !== resolve(folder)) return undefined;
    // Without the recursive option `mkdir` rejects for an existing folder, which therefore gives
    // undefined too.
    return mkdir(path).then(
      () => withSeparator(path),
      () => undefined,
    );
  }

  /** The standard user folders, whose names the desktop localises. */
  async places(): Promise<readonly string[]> {
    const { home } = this.options;
    const settings = await readFile(join(home, ".config/user-dirs.dirs"), "utf8").catch(() => "");
    // A line such as `XDG_DOWNLOAD_DIR="$HOME/Descargas"` yields "Descargas". Folders outside the
    // home folder don't match. A single match is enough to set the usual English names aside, and
    // a file that can't be read counts as empty.
    const named = [...settings.matchAll(/^XDG_(?:DESKTOP|DOCUMENTS|DOWNLOAD)_DIR="\$HOME\/(.+)"$/gm)];
    const usual = ["Desktop", "Documents", "Downloads"];
    const paths = (named.length > 0 ? named.map(([, name = ""]) => name) : usual).map((name) =>
      join(home, name),
    );
    const kinds = await Promise.all(paths.map(kindOf));
    // `Promise.all` keeps the order of `paths`, so the same index belongs to the same folder.
    const present = paths.filter((_, index) => kinds[index] === "folder");
    return [home, ...present, parse(home).root].map(withSeparator);
  }

  private split(text: string, from: string): { readonly folder: string; readonly name: string } {
    const given = expandHome(text.trim(), this.options.home);
    const path = resolve(from, given);
    // The ending is tested on the given text because `resolve` drops it. From `/home/u`, "work/"
    // gives the folder `/home/u/work/` and no name, while "work" gives the folder `/home/u/` and
    // the name "work". The root has no name to split off.
    const isFolder = given === "" || /[/\\]$/.test(given) || path === parse(path).root;
    return isFolder
      ? { folder: withSeparator(path), name: "" }
      : { folder: withSeparator(dirname(path)), name: basename(path) };
  }

  /** Folders first, and only entries that can be chosen or opened. */
  private async list(folder: string): Promise<readonly PickerEntry[]> {
    const { kind, filters } = this.options;
    const found = await readdir(folder, { withFileTypes: true });
    const entries = await Promise.all(
      found.map(async (entry) => {
        const isLink = entry.isSymbolicLink();
        // An entry for a link says nothing about its target, so links cost an extra lookup. A
        // broken link counts as a file.
        const isFolder = isLink ? (await kindOf(join(folder, entry.name))) === "folder" : entry.isDirectory();
        return { name: entry.name, isFolder };
      }),
    );
    const extensions = filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension}`));
    // Extensions of all filters count together, and no filter admits every file. Only the file's
    // extension is lowercased, so `A.JSON` matches the filter "json", and filters must be given in
    // lower case.
    const isWanted = ({ name, isFolder }: PickerEntry) =>
      isFolder ||
      (kind !== "folder" && (extensions.length === 0 || extensions.includes(extname(name).toLowerCase())));
    // Numeric comparison puts `2.json` before `10.json`.
    const { compare } = new Intl.Collator(undefined, { numeric: true });
    return entries
      .filter(isWanted)
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
  }
}

const withSeparator = (folder: string) => (folder.endsWith(sep) ? folder : folder + sep);

/**
 * `stat` follows links. Whatever exists and isn't a directory counts as a file, and any failure,
 * including a denied one, gives undefined.
 */
async function kindOf(path: string): Promise<"folder" | "file" | undefined> {
  const found = await stat(path).catch(() => undefined);
  return found && (found.isDirectory() ? "folder" : "file");
}
