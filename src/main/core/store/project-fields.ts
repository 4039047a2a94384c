import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import type { ProjectAction } from "../../../shared/projects/project.ts";
import { normalizeAccelerator } from "../../../shared/settings/accelerators.ts";

const maxActions = 20;
export const maxCommandLength = 1000;

/** What a project is called until the person says otherwise. */
export const folderName = (path: string): string => basename(path) || path;

/** The usable ones among a project's commands, as a page or the settings file has them. */
export function readProjectActions(input: unknown): readonly ProjectAction[] {
  const actions = (Array.isArray(input) ? input : []).flatMap((action) => {
    if (!isRecord(action)) return [];
    const name = text(action.name, 60);
    const command = text(action.command, maxCommandLength);
    if (name === "" || command === "") return [];
    const shortcut = normalizeAccelerator(action.shortcut);
    return [{ id: text(action.id, 64) || randomUUID(), name, command, ...(shortcut && { shortcut }) }];
  });
  return actions.slice(0, maxActions);
}

export const text = (value: unknown, maxLength: number): string =>
  typeof value === "string" ? value.trim().slice(0, maxLength) : "";
