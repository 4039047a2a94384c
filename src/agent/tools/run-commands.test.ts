/*
 * Runs the command tool against real shells and processes, in a new folder for each test. The
 * tests cover what a call answers, how failures, time limits and long outputs are told, and what
 * becomes of processes left in the background. Many commands print or write down their process
 * ids, so that the test can check afterwards whether those processes are gone. Where an ending is
 * not awaited by the call itself, the test polls for it instead of checking once.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import type { SessionLife } from "./background-commands.ts";
import { runCommandsTool } from "./run-commands.ts";

/**
 * Makes one tool for the whole test. Successive calls of run therefore share the tool's background
 * commands, on which the tests about later news depend.
 */
async function commandTool(session?: SessionLife) {
  const cwd = await folderWith({});
  const tool = runCommandsTool({ cwd, platform: "linux", env: process.env }, session);
  return { cwd, run: (input: unknown, signal?: AbortSignal) => tool.execute(input, toolContext(signal)) };
}

// Inputs are given in several shapes, a bare string among them, so these rows also cover
// normalize. In the row with two pieces, octal 304 and 237 are the two UTF-8 bytes of "ğ";
// decoding each piece on its own would spoil the letter.
test.each<[string, unknown, string]>([
  ["errors between the lines where they happened", "echo a; echo b >&2; echo c", "a\nb\nc"],
  ["closed input", 'read x; echo "[$x]"', "[]"],
  ["a letter that arrives in two pieces", "printf '\\304'; sleep 0.1; printf '\\237\\n'", "ğ"],
  [
    "the last state of a progress line, without colours",
    "printf '1%%\\r2%%\\r\\n\\033[31mred\\033[0m\\n'",
    "2%\nred",
  ],
  ["program and arguments", { command: "printf", args: ["%s", "it's $HOME"] }, "it's $HOME"],
  ["several commands", { commands: ["echo 1", "true", "echo 2"] }, "$ echo 1\n1\n\n$ true\n\n$ echo 2\n2"],
  ["silence", "true", "(no output)"],
])("a command answers %s", async (_name, input, expected) => {
  const { run } = await commandTool();
  expect(await run(input)).toBe(expected);
});

test("the first failure ends the call, with exit code and output", async () => {
  const { run } = await commandTool();
  // The output ends with the failing command, which shows that "echo never" did not run.
  await expect(run({ commands: ["echo 1", "echo bad; exit 3", "echo never"] })).rejects.toMatchObject({
    code: 3,
    output: "$ echo 1\n1\n\n$ echo bad; exit 3\nbad",
    message: expect.stringMatching(/^The command ended with exit code 3\.\n\n/),
  });
});

test("of a long output the beginning and the end are kept", async () => {
  const { run } = await commandTool();
  const answer = String(await run("seq 1 2000000"));
  expect(answer.length).toBeLessThan(31_000);
  expect(answer).toMatch(/^1\n2\n3\n/);
  // The numbers with their line breaks come to 14,888,896 characters. With fewer than 31,000 kept,
  // the count left out must begin with 148 and have eight digits.
  expect(answer).toMatch(/\n\d+\n\n\[… about 148\d{5} characters left out …\]\n\n\d+\n/);
  expect(answer).toMatch(/\n1999999\n2000000$/);
});

test("a command that takes too long is ended with its children, and its output kept", async () => {
  const { run } = await commandTool();
  // The shell prints the id of its child before it waits. The id thus comes first in the output,
  // where parseInt finds it in spite of the note that follows.
  const failure = await run({ commands: ["sleep 60 & echo $!; wait"], timeout_seconds: 1 }).catch(
    (error) => error,
  );
  expect(failure.output).toContain("Ended after 1 seconds, its time limit.");
  // This is the id of the sleep and not of the shell, so ending the shell alone would not pass.
  expect(isProcessAlive(Number.parseInt(failure.output, 10))).toBe(false);
});

test("a stopped run leaves no process behind, however it tries to hide", async () => {
  const { cwd, run } = await commandTool();
  const stop = new AbortController();
  // exec puts sleep in the place of the shell under the same id, so the ids written down are those
  // of the sleeping processes. An ignored TERM stays ignored across exec.
  const note = "echo $$ >> ids; exec sleep 60";
  await writeFile(join(cwd, "child.sh"), `trap '' TERM; ${note}`);
  // One ignores the request to end, one left the process group, one lost its parent as well.
  const call = run("sh child.sh & setsid sh child.sh & (setsid sh child.sh &) ; sh child.sh", stop.signal);
  // Until the first process has written, the file is missing and counts as an empty list.
  const ids = async () =>
    (await readFile(join(cwd, "ids"), "utf8").catch(() => "")).split("\n").filter(Boolean);
  // All four must be running before the stop, or the test could pass without having met the hard
  // cases.
  await expect.poll(async () => (await ids()).length).toBe(4);
  stop.abort(new Error("stopped"));
  await expect(call).rejects.toThrow("stopped");
  // Checked once, without polling: the call may reject only after the processes have gone.
  expect((await ids()).map(Number).filter(isProcessAlive)).toEqual([]);
});

test.each([
  ["set to run there", { commands: ["node server.cjs"], background: true }],
  ["sent there by the command line", { commands: ["node server.cjs &"] }],
])(
  "a server in the background (%s) answers at once, goes on, and ends with the session",
  async (_name, input) => {
    const session = new AbortController();
    const endings: Promise<void>[] = [];
    // Collects the promises that the tool hands to the owner of the session, which are awaited
    // below before the server is checked.
    const reportEnding = (ending: Promise<void>) => void endings.push(ending);
    const { cwd, run } = await commandTool({ end: session.signal, reportEnding });
    // Port 0 lets the system pick a free port, so the server has to print the one it got, together
    // with its process id.
    const script = `
    const server = require("node:http").createServer((_, answer) => { console.log("asked"); answer.end("hello"); });
    server.listen(0, "127.0.0.1", () => console.log("port " + server.address().port + " of " + process.pid));`;
    await writeFile(join(cwd, "server.cjs"), script);

    const started = String(await run(input));
    const [, port, id] = /^port (\d+) of (\d+)\n\n\[Running in the background\./.exec(started) ?? [];
    expect(await (await fetch(`http://127.0.0.1:${port}`)).text()).toBe("hello");
    const later = await run("sleep 0.1; echo later");
    // What the server logged for the request comes after the later command's own output. It is
    // told once, so the next command answers only "quiet".
    expect(later).toBe(`later\n\n[In the background, ${input.commands[0]} has written:]\nasked`);
    expect(await run("echo quiet")).toBe("quiet");

    session.abort();
    await Promise.all(endings);
    expect(isProcessAlive(Number(id))).toBe(false);
    // The end of the session ends what runs in the background, but the tool still takes commands.
    expect(await run("echo after")).toBe("after");
  },
);

test("a daemon that writes elsewhere holds nothing up, and still ends with a stopped run", async () => {
  const { run } = await commandTool();
  const stop = new AbortController();
  // Number gives a usable id only if the answer holds nothing else, so this also checks that no
  // note about the background is added for a process that does not hold the output open.
  const id = Number(await run("sleep 60 > /dev/null 2>&1 & echo $!", stop.signal));
  expect(isProcessAlive(id)).toBe(true);
  stop.abort();
  // The call has long been answered, so nothing can be awaited here and the ending has to be
  // polled for.
  await expect.poll(() => isProcessAlive(id)).toBe(false);
});

test("a server that ends is reported with the next command", async () => {
  const { run } = await commandTool();
  // The loop looks for a file named "end" in the working folder, so a later command can make the
  // server finish.
  const server = "echo up; until [ -e end ]; do sleep 0.1; done; echo down";
  const started = String(await run({ commands: [server], background: true }));
  expect(started).toContain("up\n\n[Running in the background.");
  // The server looks only every 0.1 seconds, so the first touch may answer before it has ended.
  // Each poll runs another command and collects the news again.
  await expect.poll(() => run("touch end")).toContain("has ended, after it wrote:]\ndown");
});

test("twenty loud commands share one limit, and a short output among them stays whole", async () => {
  const { run } = await commandTool();
  const answer = String(await run({ commands: [...Array(20).fill("seq 100000"), "seq 3"] }));
  expect(answer.length).toBeLessThan(62_000);
  // The last line of seq 100000 must appear once for each of the twenty loud commands, so the
  // shared limit may not drop the end of any of them.
  expect(answer.match(/^100000$/gm)).toHaveLength(20);
  expect(answer.endsWith("$ seq 3\n1\n2\n3")).toBe(true);
});

test("a process without the environment of its command still ends with a stopped run", async () => {
  const { run } = await commandTool();
  const stop = new AbortController();
  // env -i starts sleep with an empty environment, so it cannot be recognised by a variable
  // inherited from its command.
  const id = Number(await run("env -i sleep 60 >/dev/null 2>&1 & echo $!", stop.signal));
  expect(isProcessAlive(id)).toBe(true);
  stop.abort();
  await expect.poll(() => isProcessAlive(id)).toBe(false);
});

test("commands end when the application is killed", async () => {
  const cwd = await folderWith({});
  // One sleep has no environment but stays in the group of the command, the other keeps the
  // environment but gets a session of its own. Neither sign alone would find both.
  const command = "env -i sleep 60 & plain=$!; setsid sleep 60 & echo $plain $! > ids; wait";
  const script = `import { ShellProcess } from ${JSON.stringify(join(import.meta.dirname, "shell-process.ts"))};
    new ShellProcess(${JSON.stringify(command)}, { cwd: ${JSON.stringify(cwd)}, platform: "linux", env: process.env });
    console.log("started");`;
  // The shell is started by a separate Node process, because SIGKILL leaves that process no chance
  // to clean up and would end the test run if sent to itself.
  const application = spawn(process.execPath, ["--import=tsx", "--input-type=module", "-e", script]);
  // On a busy machine the command can run before its group has been reported to the watcher.
  await once(application.stdout, "data");
  const read = () => readFile(join(cwd, "ids"), "utf8").catch(() => "");
  // The closing line break is required so that a half-written file is not taken for the two ids.
  await expect.poll(read).toMatch(/^\d+ \d+\n$/);
  const ids = (await read()).trim().split(" ").map(Number);
  application.kill("SIGKILL");
  await expect.poll(() => ids.filter(isProcessAlive)).toEqual([]);
});
