/*
 * Answers requests for paths by showing a dialog page and serving its calls from the file system.
 * Both public methods end in `open`, which makes a new picker for the request, sends the page its
 * starting state, and lets the page look into folders, create them and submit a path through that
 * picker. The last folder is shared by all dialogs from one `createFileDialogs` call, so a pick in
 * one affects what the next is given.
 */
import { dirname, join, sep } from "node:path";
import { currentLocale } from "../../../shared/texts/translate.ts";
import type { Desktop, DesktopWindow, MessageBox, PickOptions, SaveOptions } from "../../desktop.ts";
import type { ChromiumShell } from "../chromium-shell.ts";
import { dialogTexts } from "./dialog-texts.ts";
import { DialogKind } from "./dialogs.ts";
import { drawFileDialog, type FileQuestion } from "./draw-file-dialog.ts";
import { FilePicker, type PickerOptions } from "./file-picker.ts";

interface FileDialog extends Omit<PickerOptions, "home"> {
  readonly window: DesktopWindow | undefined;
  readonly title: string | undefined;
  readonly defaultPath: string | undefined;
  readonly canCreateFolders: boolean;
  readonly showHidden: boolean;
  readonly isMultiple?: boolean | undefined;
}

export function createFileDialogs(
  shell: ChromiumShell,
  home: string,
  showMessage: (message: MessageBox) => Promise<number>,
): Pick<Desktop, "pickPaths" | "pickSavePath"> {
  const kind = new DialogKind(shell, "files", drawFileDialog);
  /** The folder of the last pick. */
  let lastFolder = join(home, sep);

  const open = async (dialog: FileDialog): Promise<readonly string[]> => {
    const picker = new FilePicker({ ...dialog, home });
    const texts = dialogTexts[currentLocale()];
    const { defaultPath = "", window, canCreateFolders, showHidden } = dialog;
    const question: FileQuestion = {
      kind: dialog.kind,
      folder: lastFolder,
      path: defaultPath,
      places: await picker.places(),
      canCreateFolders,
      showHidden,
      isMultiple: dialog.isMultiple === true,
      texts,
    };
    // The name is inserted by a function because `replace` gives `$` sequences in a plain string a
    // meaning: a file called `a$&.json` would appear as `a#.json`. Cancel is both the default and
    // the closing answer, so only a deliberate press of button 0 replaces a file.
    const mayReplace = async (box: DesktopWindow, name: string) =>
      (await showMessage({
        window: box,
        kind: "warning",
        message: texts.exists.replace("#", () => name),
        buttons: [texts.replace, texts.cancel],
        defaultIndex: 1,
        cancelIndex: 1,
      })) === 0;
    const answer = await kind.ask({
      window,
      title: dialog.title ?? (dialog.kind === "save" ? texts.save : texts.open),
      width: 720,
      height: 480,
      question,
      calls: {
        // Arguments come from the page untyped, hence the conversion to strings. The first
        // parameter is the dialog's own window, which only `accept` needs, as the owner of its
        // question.
        look: (_, text, from) => picker.look(String(text), String(from)),
        createFolder: (_, folder, name) => picker.createFolder(String(folder), String(name)),
        accept: async (box, text, from) => {
          const outcome = await picker.accept(String(text), String(from));
          if (outcome.kind !== "replaces") return outcome;
          // The page gets "picked" after a yes and undefined after a no, so it needs no case for
          // "replaces".
          return (await mayReplace(box, outcome.name)) ? { kind: "picked", path: outcome.path } : undefined;
        },
      },
    });
    // One path, a list of paths and no answer all become a list here: "a" gives ["a"], and
    // undefined gives [].
    const paths = [answer].flat().filter((path) => typeof path === "string");
    // This is the parent even when a folder was picked: `/home/u/work/site` leaves
    // `/home/u/work/`. A pick without a result keeps the earlier folder.
    if (paths[0]) lastFolder = join(dirname(paths[0]), sep);
    return paths;
  };

  return {
    async pickPaths({
      window,
      title,
      defaultPath,
      kind,
      canCreateFolders,
      showHidden,
      filters,
      isMultiple,
    }: PickOptions) {
      return open({
        isMultiple,
        window,
        title,
        defaultPath,
        kind,
        canCreateFolders: canCreateFolders === true,
        showHidden: showHidden === true,
        filters: filters ?? [],
      });
    },
    // Taking the first element turns the empty list of a closed dialog into undefined.
    pickSavePath: ({ window, title, defaultPath, filters }: SaveOptions) =>
      open({
        window,
        title,
        defaultPath,
        kind: "save",
        canCreateFolders: true,
        showHidden: false,
        filters: filters ?? [],
      }).then(([path]) => path),
  };
}
