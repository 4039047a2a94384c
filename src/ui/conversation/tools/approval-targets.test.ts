import { expect, test } from "vitest";
import { approvalTargets } from "./approval-targets.ts";
import { showHiddenCharacters } from "./show-hidden-characters.ts";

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
  expect(showHiddenCharacters("safe\rrm -rf")).toBe("safe‹U+000D›rm -rf");
});
