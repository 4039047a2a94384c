import { isRecord } from "../is-record.ts";

export interface PatchHeader {
  readonly action: "Add" | "Update" | "Delete" | "Move";
  readonly path: string;
}

/** The text of a patch, wherever in the input it stands. */
export function patchText(input: unknown): string {
  if (typeof input === "string") return input;
  if (!isRecord(input)) return "";
  return [input.input, input.patch].find((value) => typeof value === "string") ?? "";
}

/** The files that a patch names. A patch tool accepts headers in no other spelling. */
export function patchHeaders(patch: string): readonly PatchHeader[] {
  const found = patch.matchAll(/\*\*\* (?:(Add|Update|Delete) File|(Move) to): ([^\n]*)/g);
  return Array.from(found, ([, action, move, path = ""]) => ({
    action: (action ?? move) as PatchHeader["action"],
    path: path.trim(),
  }));
}

/** The paths that an editing tool writes, as the input spells them. */
export function editedPaths(input: unknown): readonly string[] {
  const headers = patchHeaders(patchText(input));
  const inPatch = [
    ...headers.filter((header) => header.action !== "Move"),
    ...headers.filter((header) => header.action === "Move"),
  ].map((header) => header.path);
  const { path, file, file_path, target_file } = isRecord(input) ? input : {};
  return [...inPatch, ...[path, file, file_path, target_file].filter((value) => typeof value === "string")];
}
