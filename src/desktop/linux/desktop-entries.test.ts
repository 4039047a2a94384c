/*
 * Checks how a launcher entry becomes a command line, and which entry a name opens. The first test
 * works on text alone; the second writes real entries to a temporary folder and starts them, with
 * a log file as proof of what ran.
 */
import { mkdir, mkdtemp, readFile, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { commandLine, openApplication, parseEntry } from "./desktop-entries.ts";

const entry = (exec: string, more = "") =>
  `[Desktop Entry]\nType=Application\nName=Notes\nExec=${exec}\n${more}`;

// Each row has the Exec line, the target and the expected arguments, or the message if it must be
// refused. In the third row "%f" turns the file address into the path "/a b" and "%%" becomes "%".
// In the last one the slot lies inside a longer argument, where a target would be run as code.
test.each([
  ["notes %U", "/a b; c", ["notes", "/a b; c"]],
  ["notes %i --title %c %F", undefined, ["notes", "--title", "Notes"]],
  ["notes --open=%f 100%%", "file:///a%20b", ["notes", "--open=/a b", "100%"]],
  [String.raw`"/opt/my notes/run" "a\\"b" %u`, "mailto:a@b", ["/opt/my notes/run", 'a"b', "mailto:a@b"]],
  ['sh -c "notes %f"', "/a; reboot", "Notes can't be given a file"],
])("%s with %s", (exec, target, expected) => {
  // The Exec line of a second group must not replace the one of the entry itself.
  const parsed = parseEntry("notes", entry(exec, "[Desktop Action new]\nExec=other"));
  const line = () => parsed && commandLine(parsed, target);
  if (typeof expected === "string") expect(line).toThrow(expected);
  else expect(line()).toEqual(expected);
});

test("an application is found by its names among the desktop's entries, and nowhere else", async () => {
  const folder = await mkdtemp(join(tmpdir(), "entries-"));
  const log = join(folder, "log");
  const noting = (word: string) => `sh -c "echo ${word} >> ${log}"`;
  // The own "Notes" must win over the shared one, and the own hidden "old" must hide the shared
  // one. Each wrong choice among these would write its own word to the log.
  const files = {
    "own/applications/org.example.Notes.desktop": entry(noting("own"), "Name[tr]=Notlar"),
    "own/applications/old.desktop": entry("true", "Hidden=true"),
    "all/applications/org.example.Notes.desktop": entry(noting("shared")),
    "all/applications/old.desktop": entry(noting("hidden")),
    "all/applications/vim.desktop": entry(noting("terminal"), "Terminal=true"),
    "all/applications/gone.desktop": entry("/no/such/program"),
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  // Two links to their own folder make a listing that follows them endless.
  for (const name of ["all", "current"]) await symlink(".", join(folder, "own/applications", name));
  // "/none" stands for a listed folder that doesn't exist, which must not stop the search.
  const env = {
    PATH: process.env.PATH,
    XDG_DATA_HOME: join(folder, "own"),
    XDG_DATA_DIRS: `/none:${folder}/all`,
  };
  const open = (name: string) => openApplication(name, undefined, env);
  // By plain name, by translation and by file name, each in any case.
  for (const name of ["notes", "Notlar", "org.example.notes"]) await open(name);
  // "true" is a program on the search path but the name of no entry.
  for (const name of ["old", "vim", "true"])
    await expect(open(name)).rejects.toThrow("No installed application");
  await expect(open("gone")).rejects.toThrow("gone could not be started");
  // The programs run detached, so the log may fill later than `open` returns.
  await expect.poll(() => readFile(log, "utf8")).toBe("own\nown\nown\n");
});
