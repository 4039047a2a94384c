/*
 * Runs the tools of an agent against an ssh server on this computer and checks both their answers
 * and what they leave on its disk. One server and one trusted connection are set up at the start
 * and shared, while each test gets a project folder and executors of its own. As the server sees
 * the same files as the tests, projects are prepared and inspected directly through node:fs. A
 * test that changes the server's start-up file or stops the server has to undo that before it
 * ends, because later tests rely on both.
 */
import {
  chmod,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  stat,
  symlink,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { canHaveOwnFiles, SshServer } from "../../../../tests/support/ssh-server.ts";
import type { ToolExecutors } from "../../../agent/tools/tool-executors.ts";
import { runChild } from "../../../shared/node/run-child.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { writeFiles } from "../git/testing/temporary-repository.ts";
import { sliceLines } from "./slice-lines.ts";
import { SshRemote } from "./ssh-remote.ts";

vi.setConfig({ testTimeout: 60_000 });

let server: SshServer;
let folder: string;
let remote: SshRemote;
let connection: SshConnection;
let root: string;
let tools: ToolExecutors;

const options = { abortSignal: new AbortController().signal };
const context = { sessionId: "", toolCallId: "", signal: options.abortSignal };
const patch = (...lines: string[]) => ({ input: ["*** Begin Patch", ...lines, "*** End Patch"].join("\n") });
const content = (path: string) => readFile(join(root, path), "utf8");

/**
 * Each call gives a new SshRemote over the same folder, so a second one starts with the host key
 * that was trusted before and with what was noted about lost commands.
 */
const openRemote = () => new SshRemote(async () => folder, join(folder, "c"));

beforeAll(async () => {
  server = await SshServer.start();
  // It reaches every command, and must not get into any file.
  await writeFile(join(server.home, ".bashrc"), "echo Welcome\n");
  const { port, identityFile } = server;
  connection = { id: "1a2b3c4d", name: "Build", host: "127.0.0.1", port, identityFile };
  folder = await mkdtemp(join(tmpdir(), "ssh-"));
  remote = openRemote();
  await remote.test(connection);
  await remote.trustHostKey(connection.id);
}, 60_000);
afterAll(() => server.close());

beforeEach(async () => {
  // The apostrophe and the blanks in the name put the quoting of paths to the test in every
  // command line that contains the root.
  root = await realpath(await mkdtemp(join(tmpdir(), "it's a project-")));
  tools = remote.executors(connection, root);
});

test("commands run in the project's folder and answer with their output or their exit code", async () => {
  const bash = (command: Parameters<ToolExecutors["bash"]>[0]) => tools.bash(command, context, options);
  expect(await bash("pwd")).toContain(root);
  // Only the arguments are quoted, the command itself is shell text: its own quotes are taken away
  // by the shell, while "$HOME" arrives unexpanded.
  expect(await bash({ command: "printf '%s|'", args: ["a b", "it's", "$HOME"] })).toMatch(
    /a b\|it's\|\$HOME\|$/,
  );
  await expect(bash("echo out; echo err >&2; exit 2")).rejects.toMatchObject({
    code: 2,
    output: expect.stringMatching(/out\nerr$/),
  });
  expect((await bash("head -c 100000000 /dev/zero | tr '\\0' x; echo; echo end")).length).toBeLessThan(
    40_000,
  );
});

test("when the project's folder is gone, nothing of a command runs anywhere else", async () => {
  await rename(root, `${root}-moved`);
  // The trace would land in the home folder, where it could be seen although the project is gone.
  // The shell leaves with 1 at the failed "cd", before it reaches this line.
  const command = "true; echo ran > ~/ran; echo ran";
  await expect(tools.bash(command, context, options)).rejects.toMatchObject({ code: 1 });
  await expect(tools.search("a", context, options)).rejects.toThrow("isn't a folder on “Build”");
  expect(await readdir(server.home)).not.toContain("ran");
});

test("a stopped command ends on the server, with all that it would have done next", async () => {
  const controller = new AbortController();
  // A unique duration, by which the process can be found.
  const sleep = `sleep 1000.${process.pid}`;
  // "setsid" moves one sleep into a session of its own, where ending the shell's process group
  // would miss it. The last part would write a file if the shell merely went on after its sleep
  // was killed.
  const command = `setsid ${sleep} & ${sleep}; echo next > next`;
  const running = tools.bash(command, context, { abortSignal: controller.signal });
  // The pattern is anchored at both ends, so that a shell whose command line just contains the
  // sleep isn't counted.
  const countSleeping = async () => {
    const { stdout } = await runChild("pgrep", ["--full", `^${sleep}$`]);
    return stdout.toString().split("\n").filter(Boolean).length;
  };
  await expect.poll(countSleeping).toBe(2);
  controller.abort(new Error("Stopped."));
  await expect(running).rejects.toThrow("Stopped.");
  // There is no polling here on purpose: the tool may only reject once the processes on the server
  // are gone.
  expect(await countSleeping()).toBe(0);
  expect(await readdir(root)).toEqual([]);
});

test("many tools at once get clean answers", async () => {
  const answers = await Promise.all(
    Array.from({ length: 14 }, (_, index) => {
      const { signal: abortSignal } = new AbortController();
      // The output goes to stderr because the notes of ssh about sharing a connection have to be
      // removed there. Comparing with the index also shows that no answer went to another call.
      return tools.bash(`sleep 0.3; echo ${index} >&2`, context, { abortSignal });
    }),
  );
  expect(answers).toEqual(answers.map((_, index) => String(index)));
});

test("files are read in parts", async () => {
  const lines = Array.from({ length: 10_000 }, (_, index) => `line ${index + 1}`).join("\n");
  await writeFiles(root, { "long.txt": `${lines}\n`, "binary.bin": "a\0b", "empty.txt": "" });
  const read = (path: string, start_line?: number, end_line?: number) =>
    tools.readFile({ path, start_line, end_line }, options);
  expect(await read("long.txt")).toMatch(
    /^line 1\n.*\nline 2000\n\n\[Showing lines 1-2000 of 10000\. Read further with start_line\/end_line\.\]$/s,
  );
  expect(await read(join(root, "long.txt"), 5, 6)).toMatch(/^line 5\nline 6\n\n\[Showing lines 5-6 of 10000/);
  // An empty file is an answer, unlike a file that can't be read: its buffer has no bytes but is
  // still there.
  expect(await read("empty.txt")).toBe("");
  await expect(read("binary.bin")).rejects.toThrow(`${join(root, "binary.bin")} is not a text file.`);
  await expect(read("gone.txt")).rejects.toThrow(`Couldn't read ${join(root, "gone.txt")} on the server.`);
  await writeFile(join(server.home, "notes.txt"), "at home");
  expect(await read("~/notes.txt")).toBe("at home");
});

test.each([
  ["ripgrep", undefined],
  ["grep", 'exec /usr/bin/grep "$@"'],
  ["the grep of small systems", 'case "$*" in *--exclude*) exit 1;; esac; exec /usr/bin/grep "$@"'],
])("a search with %s answers lines with their places", async (_, grep) => {
  // The start-up file sets the PATH of each command, which decides the branch that the search
  // script takes. It is put back even if the test fails.
  const startUp = join(server.home, ".bashrc");
  const usual = await readFile(startUp, "utf8");
  onTestFinished(() => writeFile(startUp, usual));
  if (grep) {
    const programs = await mkdtemp(join(tmpdir(), "programs-"));
    await Promise.all(
      ["sh", "head", "find"].map((name) => symlink(`/usr/bin/${name}`, join(programs, name))),
    );
    // This grep stands in for the real one. In the third case it fails as soon as it sees
    // "--exclude-dir", so the script's trial call fails too and the search falls back to "find".
    await writeFile(join(programs, "grep"), `#!/bin/sh\n${grep}`, { mode: 0o755 });
    // PATH is replaced, not extended, so that an installed ripgrep isn't found.
    await writeFile(startUp, `PATH=${programs}\n`);
  }
  // All of these files have a line that matches, but ".git/c" must be left out by the search
  // itself and "plan.md" because of the ignore file.
  await writeFiles(root, { "src/a.ts": "one\nTwo\n", "b.ts": "two's\n", ".git/c": "two\n" });
  await writeFiles(root, { "plan.md": "two\n", ".tavrinoignore": "plan.md" });
  const search = async (pattern: string) =>
    (await tools.search(pattern, context, options)).split("\n").sort();
  expect(await search("two")).toEqual(["./b.ts:1:two's", "./src/a.ts:2:Two"]);
  // A pattern that starts with a dash must not be read as an option.
  expect(await search("-nothing")).toEqual(["No matches."]);
  // A broken pattern isn't an error of the tool: it finds nothing, and the complaint from stderr
  // follows on the next lines.
  expect(await tools.search("(", context, options)).toMatch(/^No matches\.\n.*\(/s);
});

test("an edited file keeps its mode, its line endings and the links to it", async () => {
  // The byte order mark and the "\r\n" must survive although the old and the new text contain
  // neither.
  await writeFiles(root, { "real/run.sh": "\ufeffone\r\ntwo\r\n" });
  // An unusual mode, which a newly created file wouldn't have by chance.
  await chmod(join(root, "real/run.sh"), 0o751);
  await symlink("real/run.sh", join(root, "run"));
  const answer = await tools.editor({ path: "run", old_text: "two", new_text: "three" }, context, options);
  expect(answer).toContain(`Updated ${join(root, "run")}`);
  expect(await content("real/run.sh")).toBe("\ufeffone\r\nthree\r\n");
  expect((await stat(join(root, "real/run.sh"))).mode & 0o777).toBe(0o751);
  // Neither a temporary file stays beside the target, nor is the link replaced by a file: the new
  // text was found at the place it leads to.
  expect(await readdir(join(root, "real"))).toEqual(["run.sh"]);
  expect((await readdir(root)).sort()).toEqual(["real", "run"]);

  await symlink("itself", join(root, "itself"));
  const whole = { path: "itself", new_text: "", overwrite: true };
  await expect(tools.editor(whole, context, options)).rejects.toThrow("Too many levels of symbolic links");

  // The agent knows only paths on the server, so the name of the local mirror must not show up in
  // a message.
  await expect(
    tools.editor({ path: "run", old_text: "nowhere", new_text: "" }, context, options),
  ).rejects.not.toThrow("tavrino-remote");
  // Other tests use the same folder.
  await expect.poll(async () => (await readdir(tmpdir())).join()).not.toContain("tavrino-remote-");
});

test("a patch changes, adds, moves and deletes files on the server, and none here", async () => {
  await writeFiles(root, { "a.txt": "one\n", "old.sh": "run\n", "gone.txt": "x\n" });
  await chmod(join(root, "old.sh"), 0o755);
  const elsewhere = await mkdtemp(join(tmpdir(), "elsewhere-"));
  // The added line of "a.txt" reads like a header but starts with "+", so its path has to stay as
  // it is. "Move to" belongs to the header right before it, which makes "old.sh" the source of
  // "new/new.sh".
  await tools.applyPatch(
    patch(
      "*** Update File: a.txt",
      "@@",
      "-one",
      "+*** Add File: ../../harmless",
      "*** Update File: old.sh",
      "*** Move to: new/new.sh",
      "*** Delete File: gone.txt",
      `*** Add File: ../${elsewhere.split("/").at(-1)}/b.txt`,
      "+outside",
    ),
    context,
    options,
  );
  expect(await content("a.txt")).toBe("*** Add File: ../../harmless\n");
  expect((await stat(join(root, "new/new.sh"))).mode & 0o777).toBe(0o755);
  expect((await readdir(root)).sort()).toEqual(["a.txt", "new"]);
  // The folder beside the project's on the server, which here is the same one.
  expect(await readFile(join(elsewhere, "b.txt"), "utf8")).toBe("outside\n");
});

test("a patch that fails in part changes nothing", async () => {
  await writeFiles(root, { "a.txt": "one\n", "b.txt": "two\n", "folder/x": "" });
  // Each patch starts with this valid update, so an unchanged "a.txt" shows that nothing is
  // written before the whole patch has succeeded.
  const update = ["*** Update File: a.txt", "@@", "-one", "+new"];
  const apply = (...lines: string[]) => tools.applyPatch(patch(...update, ...lines), context, options);
  await expect(apply("*** Update File: b.txt", "@@", "-three", "+four")).rejects.toThrow(
    "no file was changed",
  );
  // What the server already has is not replaced by what was meant to be new.
  await expect(apply("*** Add File: b.txt", "+new")).rejects.toThrow("exists already");
  // "a.txt" is a file and can't hold another one, and a folder can't be read as the file that is
  // to be added.
  await expect(apply("*** Add File: a.txt/c.txt", "+new")).rejects.toThrow();
  await expect(apply("*** Add File: folder", "+new")).rejects.toThrow("Couldn't read");
  expect([await content("a.txt"), await content("b.txt")]).toEqual(["one\n", "two\n"]);
  expect((await readdir(root)).sort()).toEqual(["a.txt", "b.txt", "folder"]);
});

test("a file that is too large to be read whole is not written back in part", async () => {
  // Four bytes, 17 × 1024 × 1024 times: 71,303,168 bytes. As all of it is ASCII, the length of the
  // text is also the size of the file.
  const text = "old\n".repeat(17 * 1024 * 1024);
  await writeFiles(root, { "large.txt": text });
  // Even a full overwrite is refused, since the old file is read first and can't be had whole.
  const input = { path: "large.txt", new_text: "new", overwrite: true };
  await expect(tools.editor(input, context, options)).rejects.toThrow("Couldn't read");
  expect((await stat(join(root, "large.txt"))).size).toBe(text.length);
});

test("on a full disk of the server the old file stays, and nothing else", async ({ skip }) => {
  await mkdir(join(root, "disk"));
  const disk = join(root, "disk");
  // A missing "mount" program counts like a refused one: either way the code isn't 0 and the test
  // is skipped.
  const mounted = await runChild("mount", ["-t", "tmpfs", "-o", "size=64k", "tmpfs", disk]).catch(
    () => undefined,
  );
  skip(mounted?.code !== 0, "only an administrator can make a small disk");
  try {
    await writeFiles(disk, { "a.txt": "old" });
    // 100,000 bytes can't fit on a disk of 64 KiB, so writing fails midway.
    const input = { path: "disk/a.txt", new_text: "x".repeat(100_000), overwrite: true };
    await expect(tools.editor(input, context, options)).rejects.toThrow(/Couldn't write .*No space left/);
    expect([await readdir(disk), await content("disk/a.txt")]).toEqual([["a.txt"], "old"]);
  } finally {
    // Without this the mount would outlive the test, also when an expectation fails.
    await runChild("umount", [disk]);
  }
});

test("an upload that breaks off leaves nothing behind", async () => {
  const startUp = join(server.home, ".bashrc");
  const usual = await readFile(startUp, "utf8");
  onTestFinished(() => writeFile(startUp, usual));
  const programs = await mkdtemp(join(tmpdir(), "programs-"));
  // With arguments this is the usual "cat". Without them, as in an upload from stdin, it passes on
  // three bytes, reports that it has begun and then hangs until it is told that the connection is
  // broken.
  const slowCat = `#!/bin/sh
[ $# -gt 0 ] && exec /usr/bin/cat "$@"
head -c 3
touch ${programs}/begun
until [ -e ${programs}/broken ]; do sleep 0.1; done
`;
  await writeFile(join(programs, "cat"), slowCat, { mode: 0o755 });
  await writeFile(startUp, `PATH=${programs}:$PATH\n`);

  await writeFiles(root, { "a.txt": "old" });
  const editing = tools.editor({ path: "a.txt", old_text: "old", new_text: "new text" }, context, options);
  // The rejection may come before anything awaits it below, and would then count as unhandled.
  editing.catch(() => {});
  await expect.poll(() => readdir(programs)).toContain("begun");
  await server.stop();
  await expect(editing).rejects.toMatchObject({ failure: "disconnected" });
  // Only now does the upload on the server go on, with three bytes and no client. Cleaning up is
  // left to the server alone, hence the polling that follows.
  await writeFile(join(programs, "broken"), "");
  await expect.poll(() => readdir(root)).toEqual(["a.txt"]);
  expect(await content("a.txt")).toBe("old");
  await server.restart();
});

test("a command that fails as ssh itself does, or is killed, has not lost the connection", async () => {
  // ssh uses 255 for its own errors and also reports it when the remote shell dies from a signal.
  // The printed text sounds like ssh as well, so neither may be taken for a lost connection.
  for (const end of ["exit 255", "kill -KILL $$"]) {
    await expect(tools.bash(`echo Fatal error; ${end}`, context, options)).rejects.toMatchObject({
      code: 255,
      output: "Fatal error",
    });
  }
});

test("a command that loses its connection is told as such, and ended once the server is there again", async () => {
  // "exec" lets the sleep keep the process number that was written to "id", by which it is found
  // later. The words on stderr are the command's own and must not be taken for a failed login.
  const command = "echo Permission denied >&2; echo $$ > id; exec sleep 1000";
  const running = tools.bash(command, context, options);
  running.catch(() => {});
  // The line break comes last, so once it is there the number is complete.
  await expect.poll(() => content("id").catch(() => "")).toMatch(/\n/);
  await server.stop();
  await expect(running).rejects.toMatchObject({
    message: expect.stringMatching(
      /^Permission denied\n\[The connection to “Build” dropped\. .* still be running/,
    ),
    cause: { failure: "disconnected" },
  });
  await expect(tools.readFile({ path: "a" }, options)).rejects.toMatchObject({ failure: "unreachable" });
  // The arguments are compared too, so that another process with a reused number isn't mistaken
  // for the sleep.
  const isRunning = async () => {
    const { stdout } = await runChild("ps", ["-o", "args=", "-p", (await content("id")).trim()]);
    return stdout.includes("sleep 1000");
  };
  expect(await isRunning()).toBe(true);
  await server.restart();
  // The person may have restarted the application meanwhile.
  const later = openRemote().executors(connection, root);
  // Before any tool runs, the leftovers are ended, so the sleep is already gone when this answer
  // arrives.
  expect(await later.bash("echo back", context, options)).toContain("back");
  expect(await isRunning()).toBe(false);
});

test("command lines run in a POSIX shell, whatever the account has", async ({ skip }) => {
  skip(!(await canHaveOwnFiles()), "only an administrator can give an account another shell");
  const folder = await mkdtemp(join(tmpdir(), "shell-"));
  const shell = join(folder, "fish");
  // It knows neither loops nor line breaks in quotes, and ends with 0 when it understands nothing.
  const script = `#!/bin/sh
case $2 in *"
for "*|*"'"*"
"*"'"*) echo "Missing end" >&2; exit 0;; esac
exec sh -c "$2"
`;
  await writeFile(shell, script, { mode: 0o755 });
  await using other = await SshServer.start({ homeThere: "/srv", shell });
  const { port, identityFile } = other;
  const account = { ...connection, id: "5e6f7a8b", port, identityFile };
  expect(await remote.test(account)).toMatchObject({ failure: "host-key-unknown" });
  await remote.trustHostKey(account.id);
  expect(await remote.resolveFolder(account, "~")).toBe("/srv");
  // Sent as it is, this loop would meet the shell's refusal, which ends with 0 and so would look
  // like success. Only the output tells that a POSIX shell ran it.
  const loop = 'for i in 1 2; do\n  echo "it\'s $i!"\ndone';
  expect(await remote.executors(account, "/srv").bash(loop, context, options)).toBe("it's 1!\nit's 2!");
});

test("no more is shown of long lines than there is room for, and the note says how far it went", () => {
  const lines = Array.from({ length: 10 }, (_, index) => String(index).repeat(10_000));
  // Four lines make 40,003 characters with their line breaks, and a fifth would go beyond the
  // 48,000 at which the single line below is cut.
  expect(sliceLines(lines.join("\n"))).toMatch(/3{10000}\n\n\[Showing lines 1-4 of 10\./);
  expect(sliceLines("x".repeat(50_000))).toMatch(/^x{48000}\n\n\[Showing lines 1-1 of 1\./);
  expect(sliceLines("a\nb\n", 2)).toMatch(/^b\n\n\[Showing lines 2-2 of 2/);
  expect(sliceLines("a\nb\n", 5)).toBe("[The file has only 2 lines.]");
  // The last line break ends the second, empty line, which leaves "a" and "" to be joined.
  expect(sliceLines("a\n\n")).toBe("a\n");
});
