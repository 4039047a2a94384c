/*
 * Judges edits by where their paths lie and what kind of file they reach. A block on outside
 * writes and files that are run automatically are handled before the mode, so ask mode can't
 * soften either answer. The later questions apply to the modes that would otherwise edit freely.
 */
import { editTools } from "../../../../shared/threads/tool-names.ts";
import { isAutoRunFile } from "../paths/special-files.ts";
import { allow, ask, askFor, denyFor } from "../permission.ts";
import { isReallyInside } from "../place.ts";
import type { Check } from "../tool-call.ts";
import { patchDeletesFile } from "./intents.ts";

/** Judges the editing tools, in the modes that allow changes. */
export const edits: Check = ({ mode, tool, input, edited, options, place }) => {
  if (!editTools.has(tool)) return undefined;
  // With no paths this is false, which is why the empty list needs its own question further down.
  const isOutside = !edited.every((path) => isReallyInside(place.cwd, path, place.disk));
  if (isOutside && options.blockOutside) return denyFor("core.permissions.deny.writeOutsideBlocked");
  if (edited.some((path) => isAutoRunFile(path, place))) {
    return { ...askFor("core.permissions.ask.autoRunFile"), strict: true };
  }
  if (mode === "ask") return ask;
  if (edited.length === 0) return askFor("core.permissions.ask.unrecognizedWriteTarget");
  if (isOutside) return askFor("core.permissions.ask.writeOutsideProject");
  if (mode === "auto" && patchDeletesFile(input)) {
    return { ...askFor("core.permissions.ask.deleteFile"), strict: true };
  }
  return allow;
};
