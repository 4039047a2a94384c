import type { editor } from "monaco-editor";
import type { Orvane } from "../../../bridge/orvane.ts";
import { Emitter } from "../../../shared/emitter.ts";
import { createQueue } from "../../../shared/queue.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { getPreferences } from "../../base/state/preferences.ts";
import { createStore } from "../../base/state/store.ts";
import { fileAddress, fileKey } from "./editor-place.ts";

export interface OpenFile {
  readonly root: string;
  readonly path: string;
  readonly model: editor.ITextModel;
  /** Cursor and scroll position, while no editor shows the file. */
  viewState?: editor.ICodeEditorViewState | null;
}

interface Entry extends OpenFile {
  /** Undo and redo return to earlier version numbers, so undoing every edit makes the file clean again. */
  savedVersion: number;
  /** What the file held when it was last read or written. */
  diskText: string;
  /** The file may have changed on disk since then. Only for files without a tab, which are read again when needed. */
  isOutdated?: boolean;
  /** Reads and writes of one file run in turn, so that a slow read can't bring back text from before a save. */
  readonly inTurn: ReturnType<typeof createQueue>;
}

export type CreateModel = (text: string, address: string) => editor.ITextModel;
export type FileBridge = Pick<Orvane, "readFile" | "writeFile">;

/** The window's text models: one for each file, shared by all tabs that show it. Loads the editor at first use. */
export class OpenFiles {
  /** The addresses of files with unsaved changes. */
  readonly store = createStore<{ readonly dirty: ReadonlySet<string> }>({ dirty: new Set() });
  private readonly edits = new Emitter();
  private readonly releases = new Emitter<[root: string, path: string]>();
  readonly onEdit = this.edits.subscribe;
  /** Fires when the last tab of a file has closed and its model is gone. */
  readonly onRelease = this.releases.subscribe;

  private readonly entries = new Map<string, Entry>();
  private readonly loading = new Map<string, Promise<Entry>>();
  /** Address by file key, for each file that a tab has asked for. Other models only serve code navigation. */
  private readonly claims = new Map<string, string>();
  private readonly orvane: FileBridge;
  private readonly loadEditor: () => Promise<CreateModel>;

  constructor(orvane: FileBridge, loadEditor: () => Promise<CreateModel>) {
    this.orvane = orvane;
    this.loadEditor = loadEditor;
  }

  /** For a tab. Rejects with the text to show. */
  async open(root: string, path: string): Promise<OpenFile> {
    const address = fileAddress(root, path);
    const background = this.isClaimed(address) ? undefined : this.entries.get(address);
    this.claims.set(fileKey(root, path), address);
    if (background) await background.inTurn(() => this.followDisk(background));
    const file = await this.load(root, path);
    // The tab may have closed meanwhile.
    this.unload(root, path);
    return file;
  }

  /** The model if there is one already. It may be older than the file until `open` has resolved. */
  peek(root: string, path: string): OpenFile | undefined {
    return this.entries.get(fileAddress(root, path));
  }

  /** Creates the model without claiming it. */
  async load(root: string, path: string): Promise<OpenFile> {
    const address = fileAddress(root, path);
    const known = this.entries.get(address) ?? this.loading.get(address);
    if (known) return known;
    const created = this.create(root, path).finally(() => this.loading.delete(address));
    this.loading.set(address, created);
    return created;
  }

  /** Disposes the model unless a tab has claimed it or it has unsaved changes. */
  unload(root: string, path: string): void {
    const address = fileAddress(root, path);
    if (!this.isClaimed(address) && !this.isDirty(root, path)) this.remove(address);
  }

  /** The file's last tab has closed; unsaved changes go with it. */
  dispose(root: string, path: string): void {
    const address = fileAddress(root, path);
    this.claims.delete(fileKey(root, path));
    if (this.isClaimed(address)) return;
    this.remove(address);
    this.releases.emit(root, path);
  }

  isDirty(root: string, path: string): boolean {
    return this.store.get().dirty.has(fileAddress(root, path));
  }

  dirtyFiles(): readonly OpenFile[] {
    return [...this.entries.values()].filter(({ root, path }) => this.isDirty(root, path));
  }

  /** Overwrites whatever is on disk. Returns false when the file is not open. */
  async save(root: string, path: string): Promise<boolean> {
    const entry = this.entries.get(fileAddress(root, path));
    return entry?.inTurn(() => this.write(entry)) ?? false;
  }

  /** For automatic saving. Returns false, and writes nothing, when someone else has changed the file. */
  async saveUnlessChanged(root: string, path: string): Promise<boolean> {
    const entry = this.entries.get(fileAddress(root, path));
    if (!entry) return true;
    return entry.inTurn(async () => {
      const answer = await this.orvane.readFile(entry.root, entry.path);
      if (entry.model.isDisposed()) return true;
      if (!answer.ok) throw new Error(answer.error);
      const { binary, tooLarge, content } = answer.file;
      if (binary || tooLarge || isConflict(entry, content)) return false;
      await this.write(entry);
      return true;
    });
  }

  /** Reloads the tabs' files that changed on disk. Returns the paths that also have unsaved edits. */
  async reload(): Promise<readonly string[]> {
    const conflicts: string[] = [];
    for (const [address, entry] of [...this.entries]) {
      if (!this.isClaimed(address) && !this.isDirty(entry.root, entry.path)) entry.isOutdated = true;
      else if (!(await entry.inTurn(() => this.followDisk(entry)))) conflicts.push(entry.path);
    }
    return conflicts;
  }

  /** Reloads the files without a tab, for code navigation. */
  async reloadOthers(): Promise<void> {
    const outdated = [...this.entries.values()].filter((entry) => entry.isOutdated);
    await Promise.all(outdated.map((entry) => entry.inTurn(() => this.followDisk(entry))));
  }

  private async create(root: string, path: string): Promise<Entry> {
    const [answer, createModel] = await Promise.all([this.orvane.readFile(root, path), this.loadEditor()]);
    if (!answer.ok) throw new Error(answer.error);
    const { binary, tooLarge, content } = answer.file;
    if (binary) throw new Error(translate("wb.files.binaryError"));
    if (tooLarge) {
      throw new Error(translate("wb.files.tooLargeError", { maxMb: getPreferences().editorLargeFileMB }));
    }
    const address = fileAddress(root, path);
    const model = createModel(content, address);
    const savedVersion = model.getAlternativeVersionId();
    const entry: Entry = { root, path, model, savedVersion, diskText: content, inTurn: createQueue() };
    model.onDidChangeContent(() => {
      this.updateDirty();
      this.edits.emit();
    });
    this.entries.set(address, entry);
    return entry;
  }

  private async write(entry: Entry): Promise<boolean> {
    const { root, path, model } = entry;
    if (model.isDisposed()) return false;
    // Taken before the write, so that what is typed meanwhile stays unsaved. Undo must be able to stop here.
    model.pushStackElement();
    const version = model.getAlternativeVersionId();
    const text = model.getValue();
    const answer = await this.orvane.writeFile(root, path, text);
    if (!answer.ok) throw new Error(answer.error);
    entry.savedVersion = version;
    entry.diskText = text;
    this.updateDirty();
    return true;
  }

  /** Returns false for a conflict. A file that can't be read as text any more keeps what the editor has. */
  private async followDisk(entry: Entry): Promise<boolean> {
    const { root, path, model } = entry;
    entry.isOutdated = false;
    const answer = await this.orvane.readFile(root, path);
    if (!answer.ok || answer.file.binary || answer.file.tooLarge || model.isDisposed()) return true;
    const { content } = answer.file;
    if (this.isDirty(root, path)) return !isConflict(entry, content);
    if (isSameText(content, entry.diskText)) return true;
    model.pushStackElement();
    model.pushEditOperations(null, [{ range: model.getFullModelRange(), text: content }], () => null);
    model.pushStackElement();
    entry.savedVersion = model.getAlternativeVersionId();
    entry.diskText = content;
    this.updateDirty();
    return true;
  }

  private isClaimed(address: string): boolean {
    return [...this.claims.values()].includes(address);
  }

  private remove(address: string): void {
    const entry = this.entries.get(address);
    this.entries.delete(address);
    entry?.model.dispose();
    this.updateDirty();
  }

  private updateDirty(): void {
    const before = this.store.get().dirty;
    const dirty = [...this.entries].flatMap(([address, { model, savedVersion }]) =>
      model.getAlternativeVersionId() === savedVersion ? [] : address,
    );
    if (dirty.length !== before.size || dirty.some((address) => !before.has(address))) {
      this.store.set({ dirty: new Set(dirty) });
    }
  }
}

const isConflict = ({ diskText, model }: Entry, content: string): boolean =>
  !isSameText(content, diskText) && !isSameText(content, model.getValue());

/** A model gives all lines one ending, and saving restores the file's own. */
const isSameText = (one: string, other: string): boolean =>
  one === other || one.replace(/\r\n?/g, "\n") === other.replace(/\r\n?/g, "\n");
