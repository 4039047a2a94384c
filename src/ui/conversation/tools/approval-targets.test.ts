/*
 * Checks what a person reads before approving a command. The first table covers the places that a
 * command names, and the rest covers text that could mislead: characters that are invisible or
 * reorder a line, and long gaps that push a part of the command out of view.
 */
import { expect, test } from "vitest";
import { approvalTargets } from "./approval-targets.ts";
import { showHiddenCharacters, showWithoutGaps } from "./show-hidden-characters.ts";

// Each row holds a title, a command, and the text expected for the outermost and for the innermost
// places. The two differ only in the first row, where one path lies inside another.
test.each([
  [
    "a folder and a file in it",
    "rm -rf ~/Downloads/old ~/Downloads/old/a.txt",
    "~/Downloads/old",
    "~/Downloads/old/a.txt",
  ],
  ["other spellings of the home folder", "cp $HOME/a /home/ada/a /Users/ada/b/", "~/a, ~/b", "~/a, ~/b"],
  [
    "a quoted path with a blank",
    'rm "/home/ada/My Files/a b.txt"',
    "~/My Files/a b.txt",
    "~/My Files/a b.txt",
  ],
  ["an escaped blank", "rm ~/My\\ Files", "~/My Files", "~/My Files"],
  ["more than three", "rm ~/a ~/b ~/c ~/d /tmp/e", "~/a, ~/b, ~/c and 2 more", "~/a, ~/b, ~/c and 2 more"],
  [
    "own folders, the trash and the home folder itself",
    "ls ~ ~/.Trash/x ~/p/.tavrino/y ~/p/AGENTS.md",
    "",
    "",
  ],
  ["a name that only begins like an own folder", "rm ~/.tavrinos", "~/.tavrinos", "~/.tavrinos"],
  ["a path inside another one", "rm /var/tmp/x ./tmp/y", "", ""],
])("%s", (_, command, outermost, innermost) => {
  expect(approvalTargets(command, "outermost").text).toBe(outermost);
  expect(approvalTargets(command, "innermost").text).toBe(innermost);
});

test("characters that would hide what a command does are shown", () => {
  expect(showHiddenCharacters("rm a\u202Etxt.sh\u200B\r\nok\t👩‍💻")).toBe(
    "rm a‹U+202E›txt.sh‹U+200B›\r\nok\t👩‍💻",
  );
  // A lone carriage return is shown, while the one before a line feed above stays as it is, being
  // a normal line ending.
  expect(showHiddenCharacters("safe\rrm -rf")).toBe("safe‹U+000D›rm -rf");
});

test.each([
  ["blanks", "make test".padEnd(400), "make test‹␣ ×391›"],
  ["tabs among blanks", `make test${"\t ".repeat(20)}`, "make test‹␣ ×40›"],
  ["blank letters", `make test${"\u2800".repeat(400)}`, "make test‹U+2800 ×400›"],
  ["wide blanks, joined by nothing", `make test${"\u3000\u200d".repeat(90)}`, "make test‹␣ ×180›"],
  ["blanks, each with a form of its own", `make test${" \ufe0f".repeat(90)}`, "make test‹␣ ×180›"],
  ["blank lines", `make test${"\n  ".repeat(50)}`, "make test\n‹⏎ ×50›\n"],
  ["lines of invisible characters", `make test${"\n\u200d".repeat(50)}`, "make test\n‹⏎ ×50›\n"],
  ["no indentation", `if a:\n\n\n${" ".repeat(48)}`, `if a:\n\n\n${" ".repeat(48)}`],
])("what is to be approved is not pushed out of sight by %s", (_, start, shown) => {
  // The gap stands between a harmless start and `; rm x`, which has to stay readable. `make test`
  // has 9 characters, so padding it to 400 leaves the 391 blanks that the first row counts.
  expect(showWithoutGaps(`${start}; rm x`)).toBe(`${shown}; rm x`);
});
