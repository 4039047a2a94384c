/*
 * Parses the patch into operations and carries them out one after another on a single set of
 * edits. Each operation ends as a line of the report or as a problem, and one problem makes the
 * callback throw instead of returning the report. Parsing comes first, so a patch that can't be
 * parsed throws before `editFiles` is called.
 */
import { patchText } from "../../../shared/threads/patch-text.ts";
import { countOf, describeRanges } from "../describe-changes.ts";
import { type EditOptions, editFiles, type FileEdits } from "../file-edits.ts";
import { type PatchOperation, parsePatch } from "./parse-patch.ts";
import { placeHunks } from "./place-hunks.ts";
import { applyHunks, splitLines } from "./text-lines.ts";

/**
 * Applies the patch text of an `apply_patch` call to the files below a folder, all or nothing. Returns what
 * was done; throws what did not fit, for all files at once.
 */
export async function patchExecutor(input: unknown, cwd: string, options: EditOptions = {}): Promise<string> {
  const operations = parsePatch(patchText(input));
  return editFiles(cwd, options, async (edits) => {
    const done: string[] = [];
    const problems: string[] = [];
    for (const operation of operations) {
      // Caught for each operation, so that the later ones still run and their problems reach the
      // same message.
      try {
        done.push(await perform(operation, edits));
      } catch (error) {
        problems.push(`${operation.path}: ${(error as Error).message}`);
      }
    }
    if (problems.length === 0) return done.join("\n");
    throw new Error(`The patch was not applied; no file was changed.\n\n${problems.join("\n\n")}`);
  });
}

async function perform(operation: PatchOperation, edits: FileEdits): Promise<string> {
  const { path } = operation;
  if (operation.kind === "delete") {
    await edits.remove(path);
    return `Deleted ${path}`;
  }
  if (operation.kind === "add") {
    if (await edits.exists(path)) {
      throw new Error(
        'The file exists already. Change it with "*** Update File: ", or replace it whole with the editor tool.',
      );
    }
    // Each line gets its own break, so the new file ends with one; without lines it is empty.
    await edits.write(path, operation.lines.map((line) => `${line}\n`).join(""));
    return `Added ${path} (${countOf(operation.lines.length, "line")})`;
  }

  let changes = "";
  // A pure move has no hunks: the text is then neither read nor written.
  if (operation.hunks.length > 0) {
    const text = await edits.read(path);
    // `applyHunks` splits the same text again, so the indexes found here hold there too.
    const lines = splitLines(text).map((line) => line.text);
    const placed = placeHunks(lines, operation.hunks);
    const changed = applyHunks(text, placed);
    await edits.write(path, changed.text);
    const notes = placed.flatMap(({ note }) => (note ? [`\n  Note: ${note}.`] : []));
    changes = `${describeRanges(changed.ranges)}${notes.join("")}`;
  }
  if (operation.moveTo === undefined) return `Updated ${path}${changes}`;
  await edits.move(path, operation.moveTo);
  return `Moved ${path} to ${operation.moveTo}${changes}`;
}
