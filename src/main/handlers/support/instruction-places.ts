import { mkdir } from "node:fs/promises";
import type { Desktop } from "../../../desktop/desktop.ts";
import { errorCode } from "../../../shared/errors.ts";
import { requireAnswer } from "../../../shared/node/ask-folder.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { type InstructionKind, ownFolder } from "../../engine/instructions/instruction-folders.ts";
import type { InstructionLibrary } from "../../engine/instructions/instruction-library.ts";
import { requireOpenableFolder } from "./openable-folder.ts";

export interface InstructionServices {
  readonly settings: Pick<SettingsStore, "prefs" | "getProject">;
  readonly library: InstructionLibrary;
  readonly desktop: Pick<Desktop, "openPath">;
}

interface Place {
  readonly scope: "project" | "global";
  readonly projectPath?: string;
}

/** The path, if it is that of an added project. */
export const addedProjectPath = (
  settings: Pick<SettingsStore, "getProject">,
  path: unknown,
): string | undefined => (typeof path === "string" ? settings.getProject(path)?.path : undefined);

/** The folders that a list of skills or rules names. */
export function listedFolders({ library }: InstructionServices, kind: InstructionKind, projectPath?: string) {
  const root = library.localFolderOf(projectPath);
  return { globalDir: ownFolder(library.home, kind), ...(root && { projectDir: ownFolder(root, kind) }) };
}

/** Where new files of the scope go. */
export async function folderOf(
  { settings, library }: InstructionServices,
  kind: InstructionKind,
  place: Place,
): Promise<string> {
  const root =
    place.scope === "global"
      ? library.home
      : library.localFolderOf(addedProjectPath(settings, place.projectPath));
  if (!root) throw new Error(translate("core.main.errors.selectValidProject"));
  await requireAnswer(root);
  return ownFolder(root, kind);
}

/** Shows the scope's folder in the file manager, after creating it if it is missing. */
export async function openOwnFolder(services: InstructionServices, kind: InstructionKind, place: Place) {
  const path = await folderOf(services, kind, place);
  await mkdir(path, { recursive: true }).catch((error: unknown) => {
    // A file of that name is refused below, in the person's words.
    if (errorCode(error) !== "EEXIST") throw error;
  });
  await requireOpenableFolder(path);
  await services.desktop.openPath(path);
  return { path };
}
