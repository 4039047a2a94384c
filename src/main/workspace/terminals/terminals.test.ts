/*
 * Runs real shells through `Terminals` and checks what comes out as update messages.
 * `openTerminals` gathers each emitted message in an array, and the tests type into a terminal and
 * poll that array until the expected text or exit message appears. Typed text comes back as an
 * echo as well, so the commands are written in such a way that the awaited text can't be found in
 * the echo itself. Two plain tests at the end cover the reading of variables and the comparison of
 * program names.
 */
import { mkdtemp, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import { parseEnvironment } from "./parse-environment.ts";
import { processNameDiffers } from "./runs-something.ts";
import { Terminals } from "./terminals.ts";

/**
 * `prefs` is spread last, so a test can replace the shell or the variables. `state` is handed out
 * as an object because `areWindowsBehind` reads it anew at every push, which lets a test flip it
 * midway.
 */
async function openTerminals(prefs = {}) {
  const updates: UpdateMessage[] = [];
  const state = { isBehind: false };
  const terminals = new Terminals({
    emit: (message) => updates.push(message),
    prefs: () => ({ terminalShell: "/bin/sh", terminalEnv: "", ...prefs }),
    areWindowsBehind: () => state.isBehind,
  });
  // Registered before anything is opened, so that shells are also ended when a test fails halfway.
  onTestFinished(() => terminals.dispose());
  const folder = await mkdtemp(join(tmpdir(), "terminals-"));
  // Output may be cut at any place, so the pieces are joined before a test looks for text in them.
  const output = () => updates.map((update) => (update.type === "term-data" ? update.data : "")).join("");
  return { terminals, updates, state, folder, output };
}

// A single poll gives up after 20 seconds, before the test's own 30, so a failure shows the value
// that was polled.
vi.setConfig({ testTimeout: 30_000 });
const waiting = { timeout: 20_000 };

test("what is typed reaches the shell in its folder, and its answer the windows", async () => {
  // The two blanks in WORDS show that quoted values stay whole. TERM=dumb must lose, since
  // `create` sets TERM after the person's variables.
  const { terminals, folder, output } = await openTerminals({ terminalEnv: 'WORDS="a  b"\nTERM=dumb' });
  const id = await terminals.create(folder, 1);
  // Fractions are cut off: 120 columns and 40 rows. `stty size` prints the rows first, hence "40
  // 120" below.
  terminals.resize(id, 120.7, 40.2);
  // Ignored, because both numbers must be above 1; otherwise the size printed below would differ.
  terminals.resize(id, 1, 0);
  terminals.write(id, 'echo "[$WORDS $TERM $TERM_PROGRAM $(pwd) $(stty size)]"\r');
  await expect.poll(output, waiting).toContain(`[a  b xterm-256color Tavrino ${folder} 40 120]`);
  // NaN fails the comparison with 1, so this call changes nothing. In the next one Infinity passes
  // it and is then capped at 65535.
  terminals.resize(id, Number.POSITIVE_INFINITY, Number.NaN);
  terminals.resize(id, Number.POSITIVE_INFINITY, 30);
  terminals.write(id, "stty size\r");
  await expect.poll(output, waiting).toContain("30 65535");
});

test("the last output comes before the news that the shell has ended", async () => {
  const { terminals, updates, folder, output } = await openTerminals();
  const id = await terminals.create(folder, 1);
  // `exec` puts the last program in the shell's place, so no prompt follows "last" and its code 7
  // becomes the terminal's.
  terminals.write(id, "seq 20000; exec sh -c 'printf last; exit 7'\r");
  await expect.poll(() => updates.at(-1), waiting).toEqual({ type: "term-exit", id, code: 7 });
  // Without the m flag, `$` matches just the very end, so output lost or sent late would show
  // here.
  expect(output()).toMatch(/\n19999\r\n20000\r\nlast$/);
  // The terminal left the map when it exited: writing does nothing, and the other calls answer
  // false.
  terminals.write(id, "x");
  expect([terminals.kill(id), await terminals.isBusy(id)]).toEqual([false, false]);
});

test("a terminal is busy while something runs in it, also a script of its own shell", async () => {
  const { terminals, folder, output } = await openTerminals();
  await writeFile(join(folder, "script"), "echo started; read line");
  const id = await terminals.create(folder, 1);
  // The echo shows the quotes, so "ready" without them proves that the shell has carried out the
  // command.
  terminals.write(id, "echo re''ady\r");
  await expect.poll(output, waiting).toContain("ready");
  await expect.poll(() => terminals.isBusy(id), waiting).toBe(false);
  // `sleep` is told apart by its name. The script runs under the name "sh" like the shell, so it
  // is noticed by its process group instead.
  for (const command of ["sleep 60", "sh ./script"]) {
    terminals.write(id, `${command}\r`);
    await expect.poll(() => terminals.isBusy(id), waiting).toBe(true);
    // Ctrl+C, which the terminal turns into an interrupt for the foreground group.
    terminals.write(id, "\x03");
    await expect.poll(() => terminals.isBusy(id), waiting).toBe(false);
  }
});

test("a flood of output waits for windows that can't follow", async () => {
  const { terminals, state, updates, folder, output } = await openTerminals();
  const id = await terminals.create(folder, 1);
  // The prompt has to be out before the updates are counted, or it could arrive later and change
  // the number.
  await expect.poll(output, waiting).not.toBe("");
  state.isBehind = true;
  const before = updates.length;
  // Each "y" and its line feed are 2 bytes, so 600000 bytes are 300000 lines. The terminal adds a
  // carriage return to each.
  terminals.write(id, "yes | head -c 600000; echo; echo do''ne\r");
  // Long enough for all of it to arrive, if nothing held it back.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(updates.length).toBe(before);
  state.isBehind = false;
  await expect.poll(output, waiting).toContain("done\r");
  const sizes = updates.map((update) => (update.type === "term-data" ? update.data.length : 0));
  // A piece is closed once it reaches 40960 characters, so the flood comes in many messages rather
  // than one. The count below shows that nothing was dropped while the program waited.
  expect(Math.max(...sizes)).toBeLessThan(400_000);
  expect(output().match(/y\r\n/g)).toHaveLength(300_000);
});

test("a held terminal sends nothing until it is let go", async () => {
  const { terminals, folder, output } = await openTerminals();
  const id = await terminals.create(folder, 1);
  // Held before anything is typed, so that even the prompt stays back.
  terminals.hold(id, true);
  // The file tells that the shell went on working while held; the short sleep lets its output
  // arrive first.
  terminals.write(id, "echo do''ne; sleep 0.1; touch written\r");
  await expect.poll(() => readdir(folder), waiting).toEqual(["written"]);
  expect(output()).toBe("");
  terminals.hold(id, false);
  await expect.poll(output, waiting).toContain("done");
});

test("what was started in a terminal ends with it, unless it was meant to go on", async () => {
  const { terminals, folder, output } = await openTerminals();
  const id = await terminals.create(folder, 1);
  const start = [
    "sleep 1000 & echo [$!]",
    "nohup sleep 1000 >/dev/null 2>&1 & echo [$!]",
    // A server may read its settings again when its terminal closes.
    "sh -c 'trap : HUP; echo [$$]; while :; do sleep 1; done'",
  ];
  terminals.write(id, `${start.join("; ")}\r`);
  // The echo contains `[$!]` and `[$$]` without digits, so this finds just the printed process
  // ids.
  const numbers = () => [...output().matchAll(/\[(\d+)\]/g)].map(([, number]) => Number(number));
  await expect.poll(numbers, waiting).toHaveLength(3);
  const [background = 0, detached = 0, server = 0] = numbers();
  // This process is meant to outlive its terminal, so the test has to end it.
  onTestFinished(() => void process.kill(detached));
  // Window 2 owns nothing here, so the loop in the foreground keeps the terminal busy.
  terminals.killAllOf(2);
  expect(await terminals.isBusy(id)).toBe(true);
  terminals.killAllOf(1);
  // `killAllOf` doesn't wait, but `dispose` also awaits endings that were already under way.
  await terminals.dispose();
  expect([background, detached, server].map(isProcessAlive)).toEqual([false, true, false]);
});

test("a shell that will not go is made to", async () => {
  const { terminals, updates, folder, output } = await openTerminals();
  const id = await terminals.create(folder, 1);
  // An empty trap makes the shell ignore the hang-up, unlike the server above, which handles it.
  terminals.write(id, "trap '' HUP; echo \"[$$]\"\r");
  await expect.poll(output, waiting).toMatch(/\[\d+\]/);
  const shell = Number(/\[(\d+)\]/.exec(output())?.[1]);
  expect(terminals.kill(id)).toBe(true);
  // `kill` takes the terminal out of the map at once, so a second call finds none even while the
  // shell still lives.
  expect(terminals.kill(id)).toBe(false);
  await expect.poll(() => isProcessAlive(shell), waiting).toBe(false);
  // 128 + 9, as the shell ended by signal 9 (SIGKILL) and has no exit code of its own.
  await expect.poll(() => updates.at(-1), waiting).toEqual({ type: "term-exit", id, code: 137 });
});

test("a shell or a folder that is not there is named", async () => {
  // The shell is looked up before the folder is checked, so the missing folder below needs
  // terminals with a working shell.
  const { terminals, folder } = await openTerminals({ terminalShell: "/bin/no-shell" });
  await expect(terminals.create(folder, 1)).rejects.toThrow(
    "Shell program is not executable: /bin/no-shell.",
  );
  const others = await openTerminals();
  await expect(others.terminals.create(join(folder, "gone"), 1)).rejects.toThrow("Not found");
});

test("variables are read line by line", () => {
  // The comment, the line without "=" and the name that starts with a digit are skipped. URL is
  // split at its first "=", one pair of outer quotes is removed, and the later FOO wins.
  const text = `FOO=bar\n # no\nBAZ="two words"\nnothing\n1A=x\r\nURL=a=b\nE=\nQ='"'\nFOO=last`;
  expect(parseEnvironment(text)).toEqual({ FOO: "last", BAZ: "two words", URL: "a=b", E: "", Q: '"' });
});

test.each([
  ["-zsh", "/bin/zsh", false],
  ["vim", "zsh", true],
  ["", "zsh", false],
])("%j in a terminal of %s is something else: %s", (current, shell, expected) => {
  // "-zsh" and "/bin/zsh" both come down to "zsh". An empty name is unknown and doesn't count as
  // different.
  expect(processNameDiffers(current, shell)).toBe(expected);
});
