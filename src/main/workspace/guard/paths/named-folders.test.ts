/*
 * Pins down which absolute paths a message yields for a made-up home folder: paths written out
 * come first, then home folders called by name.
 */
import { expect, test } from "vitest";
import { placeOf } from "../place.ts";
import { withDisk } from "./disk.ts";
import { namedPathsFromText } from "./named-folders.ts";

const namedIn = (message: string) =>
  withDisk(
    () => false,
    (disk) => namedPathsFromText(message, placeOf("/", disk, { home: "/home/ada" })),
  );

// Repeated paths count once, so "~/a" stands before the desktop folder and not again after it. Web
// addresses, relative paths and sensitive places yield nothing. "desktops" fails because the extra
// "s" is no known ending, and of 25 paths the first 20 remain.
test.each<[string, readonly string[]]>([
  ["Look at ~/notes/a.md, then (/tmp/x)!", ["/home/ada/notes/a.md", "/tmp/x"]],
  ["Compare /home/ada/a with /Volumes/Disk/b/../c.", ["/home/ada/a", "/Volumes/Disk/c"]],
  ["See https://a.example/tmp/x and src/tmp/x", []],
  ["Read ~/.ssh/config", []],
  ["Sort my Downloads", ["/home/ada/Downloads"]],
  ["İndirilenler'deki dosyalar", ["/home/ada/Downloads"]],
  ["~/a in my desktop folder, ~/a", ["/home/ada/a", "/home/ada/Desktop"]],
  ["desktops", []],
  ["Belgeleri hazırla", []],
  ["Belgeler klasörüne bak", ["/home/ada/Documents"]],
  ["my documents", []],
  ["the documents folder", ["/home/ada/Documents"]],
  ["my Music folder, MÜZİK KLASÖRÜ", ["/home/ada/Music"]],
  ["music", []],
  [
    Array.from({ length: 25 }, (_, index) => `~/${index}`).join(" "),
    Array.from({ length: 20 }, (_, index) => `/home/ada/${index}`),
  ],
])("%s names %j", async (message, expected) => {
  expect(await namedIn(message)).toEqual(expected);
});
