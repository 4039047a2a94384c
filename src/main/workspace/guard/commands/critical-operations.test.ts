/*
 * Feeds command lines and computer steps to the checks for deletions that are hard to undo and
 * compares the operation they report. The command cases run against a real temporary folder that
 * plays the home folder, with a project inside it, because answers about folders and sizes come
 * from the disk. The setup must therefore finish before the first case. The computer steps need no
 * disk and go straight to their check.
 */
import { mkdir, mkdtemp, open, realpath, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { criticalComputerStep } from "../checks/computer-steps.ts";
import { withDisk } from "../paths/disk.ts";
import { placeOf } from "../place.ts";
import { locatedCommands } from "../shell/located-commands.ts";
import { plainForms } from "../shell/plain-forms.ts";
import { type CriticalOperation, criticalDelete } from "./critical-operations.ts";

let home: string;
let cwd: string;

beforeAll(async () => {
  // On macOS the temporary folder lies behind a link. Resolving it makes home, and the cwd built
  // from it, real paths.
  home = await realpath(await mkdtemp(join(tmpdir(), "critical-")));
  // Desktop is a personal folder, so a case can show that files inside the project are exempt from
  // that rule. The two levels below home make "../.." the home folder itself.
  cwd = join(home, "Desktop/project");
  await mkdir(join(cwd, "build"), { recursive: true });
  await writeFile(join(cwd, "a.txt"), "");
  // 104,857,600 bytes is exactly the limit of 100 * 1024 * 1024 and still passes; one byte more is
  // "large".
  for (const [name, size] of [
    ["just-fits", 104_857_600],
    ["large", 104_857_601],
  ] as const) {
    const file = await open(join(cwd, name), "w");
    // This sets the length without the test having to write 100 MB of data.
    await file.truncate(size);
    await file.close();
  }
});

const criticalIn = (command: string) =>
  withDisk(
    () => false,
    (disk) => {
      // The commands come first because plainForms takes them as well as the line.
      const commands = locatedCommands(command, placeOf(cwd, disk, { home }));
      return criticalDelete(plainForms(command, commands), commands);
    },
  );

// Several rows mark a border. Six targets are "many", while "rm -f a b c d e" has five, as the
// option isn't counted. "/etc" is a system folder, but "/etc/hosts" only lies in one. In "rm -r
// git rm --cached" the words after the first "rm" are its targets, so "--cached" excuses nothing.
test.each<[string, CriticalOperation | undefined]>([
  ["git clean -n", { code: "gitClean" }],
  ["git -C src clean -fd", { code: "gitClean" }],
  ["find . -name x -delete", { code: "findDelete" }],
  ["osascript -e 'tell app \"Finder\" to empty the trash'", { code: "emptyTrash" }],
  ["rm -rf build", { code: "recursive" }],
  ["ls && rm -fR build", { code: "recursive" }],
  ["'rm' -rf x", { code: "recursive" }],
  ["git rm -r x", { code: "recursive" }],
  ["git rm -r --cached x", undefined],
  ["rm -r git rm --cached", { code: "recursive" }],
  ["\\rm -r x", { code: "recursive" }],
  ["rm --recursive x", { code: "recursive" }],
  ["sudo /bin/rm x -r", { code: "recursive" }],
  ["sh -c 'cd x; rm -rf y'", { code: "recursive" }],
  ['echo "$(rm -rf x)"', { code: "recursive" }],
  ["/opt/local/bin/rm -r x", { code: "recursive" }],
  ["X='rm -rf x'; $X", { code: "recursive" }],
  ["alias a='rm -rf x'; a", { code: "recursive" }],
  ["env -S'rm -rf x'", { code: "recursive" }],
  ["vim -c ':!rm -rf x'", { code: "recursive" }],
  ["git -c alias.a='!rm -rf x' a", { code: "recursive" }],
  ["git -c alias.a='clean -fd' a", { code: "gitClean" }],
  ["git submodule foreach 'rm -rf x'", { code: "recursive" }],
  ["python3 -c 'import os; os.system(\"rm -rf x\")'", { code: "recursive" }],
  ['node -e \'spawn("rm", ["-r", "x"])\'', { code: "recursive" }],
  ["ls | xargs rm -r", { code: "recursive" }],
  ["find . -name x | xargs rm", { code: "fromList" }],
  ["find . -name x -exec rm {} +", { code: "fromList" }],
  ["rm *.log", { code: "wildcard" }],
  ["rm a b c d e f", { code: "many", count: 6 }],
  ["rm {a,b,c,d,e,f}", { code: "many", count: 6 }],
  ['rm "$X"', { code: "unknownTarget" }],
  ["rm `ls`", { code: "unknownTarget" }],
  ["rm ~", { code: "systemFolder" }],
  ["rm ../..", { code: "systemFolder" }],
  ["rm /etc/", { code: "systemFolder" }],
  ["rm /x/../usr", { code: "systemFolder" }],
  ["rm /", { code: "systemFolder" }],
  ["rm ~/Documents/a.txt", { code: "personalFolder", folder: "Documents" }],
  ["rm ../../Pictures/a.png", { code: "personalFolder", folder: "Pictures" }],
  ["cd ~/Documents && rm a.txt", { code: "personalFolder", folder: "Documents" }],
  ["rm '~/Library/Mobile Documents/a'", { code: "personalFolder", folder: "Library" }],
  ["rm build", { code: "folder" }],
  ["rm large", { code: "large", mb: 100 }],
  ["rm just-fits a.txt", undefined],
  ["rm ~/Desktop/project/a.txt", undefined],
  ["rm /etc/hosts", undefined],
  ["rm -f a b c d e", undefined],
  ["X=a.txt; rm $X", undefined],
  ["rmdir x", undefined],
  ["rd /s /q build", { code: "recursive" }],
  ["cmd /c rd /s /q build", { code: "recursive" }],
  ["powershell -Command Remove-Item -Recurse build", { code: "recursive" }],
  ["RMDIR /S/Q build", { code: "recursive" }],
  ["powershell -c 'Remove-Item build -Recurse'", { code: "recursive" }],
  ["unlink x", undefined],
  ["git commit -m 'rm -rf is gone'", undefined],
  ["git commit -m clean", undefined],
  ['M="no more rm -rf"; git commit -m "$M"', undefined],
])("%s: %j", async (command, expected) => {
  expect(await criticalIn(command)).toEqual(expected);
});

// Labels match as whole words in any case, so "Erase disk" counts and "Eraser" doesn't. Key names
// may come in any order, but "cmd+delete" without a further modifier isn't enough. A menu path
// counts as a list, not as a single string.
test.each<[object, boolean]>([
  [{ action: "menu", path: ["Finder", "Empty Trash…"] }, true],
  [{ label: "ÇÖP SEPETİNİ BOŞALT" }, true],
  [{ label: "Erase disk" }, true],
  [{ label: "Eraser" }, false],
  [{ key: "cmd + option + backspace" }, true],
  [{ key: "Shift+Cmd+Delete" }, true],
  [{ key: "cmd+delete" }, false],
  [{ action: "menu", path: "Empty Trash" }, false],
])("the step %j deletes for good: %s", (step, expected) => {
  // A harmless click stands first, so the check has to look beyond the first step.
  expect(criticalComputerStep([{ action: "click" }, step as Record<string, unknown>])).toEqual(
    expected ? { code: "forGood" } : undefined,
  );
});
