import { readFile } from "node:fs/promises";
import type { Desktop, DesktopWindow, PickOptions, SaveOptions } from "../../../desktop/desktop.ts";
import { errorCode } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** The desktop's file dialogs, attached to the main window. Without it they throw the text for the person. */
export interface FileDialogs {
  /** Returns undefined if the person cancelled. */
  pickPath(options: Omit<PickOptions, "window">): Promise<string | undefined>;
  /** Returns no paths if the person cancelled. */
  pickPaths(options: Omit<PickOptions, "window">): Promise<readonly string[]>;
  pickSavePath(options: Omit<SaveOptions, "window">): Promise<string | undefined>;
}

export function createFileDialogs(
  desktop: Pick<Desktop, "facts" | "pickPaths" | "pickSavePath">,
  mainWindow: () => DesktopWindow | undefined,
  environment: NodeJS.ProcessEnv = process.env,
): FileDialogs {
  const prepared = () => (desktop.facts.isPackaged ? undefined : preparedAnswer(environment));
  const openWindow = () => {
    const window = mainWindow();
    if (!window?.isOpen) throw new Error(translate("core.main.errors.noWindow"));
    return window;
  };
  const pickPaths: FileDialogs["pickPaths"] = async (options) => {
    const window = openWindow();
    const path = await prepared();
    return path === undefined ? desktop.pickPaths({ ...options, window }) : [path];
  };
  return {
    pickPath: async (options) => (await pickPaths(options))[0],
    pickPaths,
    async pickSavePath(options) {
      const window = openWindow();
      return (await prepared()) ?? (await desktop.pickSavePath({ ...options, window }));
    },
  };
}

/** In a development build, a test answers the dialog through a file that holds the path. */
async function preparedAnswer(environment: NodeJS.ProcessEnv): Promise<string | undefined> {
  const file = environment.TAVRINO_TEST_PICK_FILE ?? environment.ORVANE_TEST_PICK_FILE;
  if (!file) return undefined;
  try {
    return (await readFile(file, "utf8")).trim() || undefined;
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}
