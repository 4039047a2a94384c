/*
 * Builds an OpenFiles for tests, backed by two maps: one holds the texts on disk, the other the
 * live models. Reads and writes go to the first map under root, slash and path. The models are
 * minimal objects that keep a text and a version. All the parts are returned together, so a test
 * can change the disk or look at the models directly.
 */
import type { editor } from "monaco-editor";
import { Emitter } from "../../../../shared/emitter.ts";
import { OpenFiles } from "../open-files.ts";

/** Open files over a disk in memory, by address. Like the editor, it refuses a second model at one address. */
export function standInDisk(texts: Readonly<Record<string, string>>) {
  const disk = new Map(Object.entries(texts));
  const models = new Map<string, editor.ITextModel>();
  const orvane = {
    async readFile(root: string, path: string) {
      const content = disk.get(`${root}/${path}`);
      if (content === undefined) return { ok: false as const, error: "No such file." };
      return { ok: true as const, file: { path, content, mtimeMs: 1, binary: false, tooLarge: false } };
    },
    async writeFile(root: string, path: string, text: string) {
      disk.set(`${root}/${path}`, text);
      return { ok: true as const, mtimeMs: 1 };
    },
    async listFiles(root: string) {
      const inside = [...disk.keys()].filter((address) => address.startsWith(`${root}/`));
      return { ok: true as const, files: inside.map((address) => address.slice(root.length + 1)) };
    },
  };
  const files = new OpenFiles(orvane, async () => (text, address) => {
    if (models.has(address)) throw new Error(`There is a model at ${address} already.`);
    // Disposing frees the address, so that the same file can be opened again without the error
    // above.
    const model = standInModel(text, () => models.delete(address));
    models.set(address, model);
    return model;
  });
  return { disk, models, orvane, files };
}

function standInModel(initial: string, onDispose: () => void): editor.ITextModel {
  const changes = new Emitter();
  let text = initial;
  let version = 1;
  let isDisposed = false;
  const setValue = (value: string) => {
    text = value;
    // Counts up on each change, even when the text is the same, and never goes back as an undo
    // would.
    version++;
    changes.emit();
  };
  return {
    setValue,
    getValue: () => text,
    getValueLength: () => text.length,
    getAlternativeVersionId: () => version,
    getFullModelRange: () => undefined,
    pushStackElement() {},
    // Takes the first edit only and replaces the whole text with it, whatever its range.
    pushEditOperations: (_: unknown, [edit]: [{ text: string }]) => setValue(edit.text),
    onDidChangeContent: changes.subscribe,
    isDisposed: () => isDisposed,
    dispose() {
      isDisposed = true;
      onDispose();
    },
  } as unknown as editor.ITextModel;
}
