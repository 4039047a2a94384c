/*
 * Runs the matchers for the allow list and the block list over tables of commands, entries and
 * expected results. The allow list also needs a place, so its cases get one with a fixed folder
 * and platform. The block list works on texts alone and is called directly.
 */
import { expect, test } from "vitest";
import { withDisk } from "../paths/disk.ts";
import { placeOf } from "../place.ts";
import { firstListedCommand, matchesAllowList } from "./command-lists.ts";

// Blanks in an entry are made single first, so " make   test " covers "make test -j 4", but "make
// tests" lacks the blank or end that must follow the entry. "ls" passes beside "make build"
// because it only reads, yet an empty or blank list covers nothing, not even "ls".
test.each<[string, readonly string[], boolean]>([
  ["make test", ["make test"], true],
  ["make  test -j 4", [" make   test "], true],
  ["make tests", ["make test"], false],
  ["Make test", ["make test"], false],
  ["make build && ls", ["make build"], true],
  ["make build; rm x", ["make build"], false],
  ["make *", ["make"], false],
  ["make build && wc -l *.ts", ["make build"], true],
  ["make build & rm x", ["make build"], false],
  ["make build $(rm x)", ["make build"], false],
  ["make build\nrm x", ["make build"], false],
  ["ls", [], false],
  ["ls", [" "], false],
  [`make test ${"a".repeat(400)}`, ["make test"], false],
])("%s is covered by %j: %s", async (command, entries, expected) => {
  const covered = await withDisk(
    () => false,
    (disk) => matchesAllowList(command, entries, placeOf("/nowhere", disk, { platform: "linux" })),
  );
  expect(covered).toBe(expected);
});

test("on Windows only what is listed is covered", async () => {
  const covered = (command: string) =>
    withDisk(
      () => false,
      (disk) => matchesAllowList(command, ["make"], placeOf("/nowhere", disk, { platform: "win32" })),
    );
  expect(await covered("make x")).toBe(true);
  expect(await covered('make "a & b" src\\c')).toBe(true);
  // A part that only reads gets no pass here: "make && ls" is refused, while "make build && ls" is
  // covered on Linux.
  for (const command of ["make && ls", "make 'a & del b'", "make \\& del b", 'make "a\\" & del b"'])
    expect(await covered(command), command).toBe(false);
});

// The result is the normalised entry, so " rm  -rf" comes back as "rm -rf". Blank entries must be
// dropped, because an empty string would be found in every text.
test.each<[readonly string[], readonly string[], string | undefined]>([
  [["ls", "sudo RM  -rf build"], ["shutdown", " rm  -rf"], "rm -rf"],
  [["rm\t-rf x"], ["rm -rf"], "rm -rf"],
  [["'rm' \\\n  -r\\f x"], ["rm -rf"], "rm -rf"],
  [["rm$IFS-rf x"], ["rm -rf"], "rm -rf"],
  [["{rm,-rf,x}"], ["rm -rf"], "rm -rf"],
  [["rm -r"], ["rm -rf"], undefined],
  [["ls"], ["", " "], undefined],
])("%j against the list %j finds %s", (commands, entries, expected) => {
  expect(firstListedCommand(commands, entries)).toBe(expected);
});
