import type { Desktop, DesktopWindow } from "../../../desktop/desktop.ts";
import {
  classifyProjectFolder,
  type ProjectFolderContext,
} from "../../../shared/projects/classify-project-folder.ts";
import { comparablePath } from "../../../shared/system/platform-paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { FileDialogs } from "./file-dialogs.ts";
import { realPathOr } from "./known-folders.ts";

export interface ProjectPicker {
  readonly settings: Pick<SettingsStore, "projects" | "userDataDir" | "worktreesDir">;
  readonly desktop: Pick<Desktop, "showMessage" | "facts">;
  readonly dialogs: Pick<FileDialogs, "pickPath">;
  readonly mainWindow: () => DesktopWindow | undefined;
}

export interface PickedFolder {
  readonly folder: string;
  /** The project that has the folder already. */
  readonly existing?: string;
}

/** Returns undefined if the person cancelled, or has been told why the folder can't be a project. */
export async function pickProjectFolder(
  { settings, desktop, dialogs, mainWindow }: ProjectPicker,
  options: { readonly title: string; readonly defaultPath?: string },
  movedProject?: string,
): Promise<PickedFolder | undefined> {
  const window = mainWindow();
  if (!window?.isOpen) return undefined;
  const folder = await dialogs.pickPath({ kind: "folder", canCreateFolders: true, ...options });
  if (folder === undefined) return undefined;

  const others = settings.projects().flatMap(({ path }) => (path === movedProject ? [] : path));
  const context: ProjectFolderContext = {
    platform: process.platform,
    home: desktop.facts.folders.home,
    appData: settings.userDataDir(),
    worktrees: await settings.worktreesDir(),
    existing: others,
  };
  // A link to a folder is as good as the folder itself.
  const realFolder = await realPathOr(folder);
  const realContext: ProjectFolderContext = {
    platform: process.platform,
    home: await realPathOr(context.home),
    appData: await realPathOr(context.appData),
    worktrees: await realPathOr(context.worktrees),
    existing: await Promise.all(others.map(realPathOr)),
  };
  const refusal = classifyProjectFolder(folder, context) ?? classifyProjectFolder(realFolder, realContext);
  if (refusal === undefined) return { folder };
  if (refusal === "duplicate") {
    const isSame = (one: string, other: string) =>
      comparablePath(one, process.platform) === comparablePath(other, process.platform);
    const existing = others.find(
      (path, index) => isSame(path, folder) || isSame(realContext.existing[index] ?? path, realFolder),
    );
    return { folder, existing: existing ?? folder };
  }
  await desktop.showMessage({
    window,
    kind: "warning",
    message: translate("core.main.dialogs.projectFolderRefusedTitle"),
    detail: translate(`core.main.dialogs.projectFolderRefused.${refusal}`),
    buttons: [translate("core.main.dialogs.ok")],
    defaultIndex: 0,
    cancelIndex: 0,
  });
  return undefined;
}
