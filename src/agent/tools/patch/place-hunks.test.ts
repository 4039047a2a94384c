/*
 * Builds random old and new texts together with the patch between them, then checks that placing
 * and applying the patch gives the new text. The lines come from a tiny vocabulary, so many hunks
 * fit several places; a refusal for that reason is allowed, but must stay rarer than success.
 */
import { expect, test } from "vitest";
import { parsePatch } from "./parse-patch.ts";
import { placeHunks } from "./place-hunks.ts";
import { applyHunks, splitLines } from "./text-lines.ts";

/** Seeded, so that a failure can be reproduced. */
function repeatableNumbers(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

test("in files full of equal lines, a patch gives the right result or is refused", () => {
  const next = repeatableNumbers(7);
  const line = () => `${["", "  ", "\t"][next(3)]}${["a", "}", "return;", ""][next(4)]}`;
  const results = { right: 0, refused: 0 };
  for (let round = 0; round < 2_000; round++) {
    const edits: string[] = [];
    for (let index = next(40); index >= 0; index--) {
      // 0 replaces a line, 1 adds one after a context line, and 2 to 11 leave plain context.
      const edit = next(12);
      edits.push(`${edit === 0 ? "-" : " "}${line()}`);
      if (edit < 2) edits.push(`+${line()}`);
    }
    const context = 1 + next(3);
    // With a context of 1, a change at index 5 shows the entries 4 to 6.
    const isShown = (index: number) =>
      edits.slice(Math.max(0, index - context), index + context + 1).some((edit) => !edit.startsWith(" "));
    const body = edits.flatMap((edit, index) =>
      isShown(index) ? (index > 0 && isShown(index - 1) ? [edit] : ["@@", edit]) : [],
    );
    if (body.length === 0) continue;
    const textWithout = (sign: string) =>
      edits.flatMap((edit) => (edit.startsWith(sign) ? [] : [`${edit.slice(1)}\n`])).join("");
    const text = textWithout("+");

    const [operation] = parsePatch(
      ["*** Begin Patch", "*** Update File: a", ...body, "*** End Patch"].join("\n"),
    );
    if (operation?.kind !== "update") throw new Error("The patch was not read as an update.");
    try {
      const placed = placeHunks(
        splitLines(text).map((each) => each.text),
        operation.hunks,
      );
      expect(applyHunks(text, placed).text).toBe(textWithout("-"));
      results.right++;
    } catch (error) {
      // A wrong result fails here too: the error of the expectation above is caught, and its
      // message doesn't match.
      expect((error as Error).message).toMatch(/fits \d+ places/);
      results.refused++;
    }
  }
  expect(results.right).toBeGreaterThan(results.refused);
});
