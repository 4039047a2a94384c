import { mkdir, readdir } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { bundledFiles } from "./bundled-files.ts";
import type { ComputerHelper } from "./computer-helper.ts";
import { InputHelper } from "./input-helper.ts";
import { inputHelperScript } from "./native-sources.ts";
import { powerShellCommand } from "./process-transport.ts";
import { type HelperDesktop, nativeFiles, openHelperDesktop } from "./testing/open-helper.ts";
import { standInHosts } from "./testing/stand-in-hosts.ts";
import { watchInput } from "./testing/watch-input.ts";

let desktop: HelperDesktop;
beforeAll(async () => {
  desktop = await openHelperDesktop();
});
afterAll(() => desktop.close());

/**
 * The process id tells whether two calls were answered by the same helper process.
 */
const pidOf = async (helper: ComputerHelper) => ((await helper.call("status")) as { pid: number }).pid;
const loadFiles = async () => bundledFiles;

test("a helper that dies is replaced: reading is repeated, acting is not, and nothing starts after the end", async () => {
  const helper = desktop.createHelper();
  // Two calls at once, before any process exists, must share a single start.
  const [first, same] = await Promise.all([pidOf(helper), pidOf(helper)]);
  expect(same).toBe(first);
  await expect(helper.call("stopped")).rejects.toThrow("unknown method 'stopped'");

  // A frozen process can take requests but not answer them, so both calls are still open when it
  // is killed. The turn of the event loop in between lets them get under way.
  process.kill(first, "SIGSTOP");
  const reading = pidOf(helper);
  const acting = helper.call("press_key", { key: "return" }).catch(String);
  await setImmediate();
  process.kill(first, "SIGKILL");
  expect(await acting).toContain("the helper stopped");
  // The read succeeds although its process died, which shows that it was repeated on a new one.
  // The key press failed, since it might already have taken effect.
  const second = await reading;
  expect(second).not.toBe(first);

  process.kill(second, "SIGSTOP");
  const waiting = pidOf(helper).catch(String);
  await setImmediate();
  // This time the helper is ended while a read is open, so the read must fail and not be repeated,
  // and a later call must not start a process.
  await helper.stop();
  process.kill(second, "SIGKILL");
  expect(await waiting).toContain("the helper stopped");
  await expect(pidOf(helper)).rejects.toThrow("the helper stopped");
});

test("a source that doesn't compile fails with the compiler's words", async () => {
  const helper = desktop.createHelper({
    loadFiles: async () => ({ ...nativeFiles, "common/a.cs": "broken" }),
  });
  await expect(helper.call("status")).rejects.toThrow(/^Tavrino Computer Helper stopped\. .*error CS/);
});

test("the helper is available only where everything that it needs is there", async () => {
  const { env, folder } = desktop;
  // With a bundle in place, the answer for release 22.6.0 can be false only because of the
  // release.
  await mkdir(join(folder, "Tavrino Computer Helper.app"), { recursive: true });
  const answers = await Promise.all(
    [
      {},
      { hasX11: async () => false },
      { env: { ...env, PATH: folder } },
      { env: { PATH: process.env.PATH } },
      { platform: "win32" as const, release: "6.3.9600" },
      { platform: "darwin" as const, release: "22.6.0", bundleFolders: [folder] },
      { platform: "darwin" as const, release: "23.0.0" },
    ].map((options) => desktop.createHelper(options).isAvailable()),
  );
  expect(answers).toEqual([true, false, false, false, false, false, false]);
});

test("on Windows PowerShell gets the bundled source, our process ids, and requests in ASCII", async () => {
  const { env, log } = await standInHosts(desktop.env);
  const helper = desktop.createHelper({
    platform: "win32",
    release: "10.0.26100",
    env,
    loadFiles,
    ownProcessIds: () => [7, 8],
  });
  expect(await helper.isAvailable()).toBe(true);
  await expect(helper.call("ş🎉")).rejects.toThrow("unknown method 'ş🎉'");
  expect(await log()).toEqual([
    "-NoProfile -NonInteractive -STA -ExecutionPolicy Bypass -EncodedCommand",
    "7,8",
    '{"id":1,"jsonrpc":"2.0","method":"\\u015f\\ud83c\\udf89","params":{}}',
  ]);
});

test.each([false, true])(
  "on macOS the helper is reached over a socket (token refused: %s)",
  async (refusesToken) => {
    const { env, log } = await standInHosts(desktop.env, { refusesToken });
    const { folder } = desktop;
    const bundle = join(folder, "Tavrino Computer Helper.app");
    await mkdir(bundle, { recursive: true });
    // The first folder has no bundle, so the launch line in the log also shows that the search
    // goes on to the second.
    const helper = desktop.createHelper({
      platform: "darwin",
      release: "24.1.0",
      env,
      bundleFolders: ["/nowhere", folder],
    });
    const outcome = await helper.call("request_permissions", {}, { timeoutMs: 50_000 }).catch(String);
    expect(outcome).toEqual(
      refusesToken ? "Error: wrong token" : { accessibility: true, screenRecording: true },
    );
    expect(await log()).toEqual([
      `-g -n -a ${bundle} --args --socket ch.sock --token-file ch.token`,
      "token of 48 digits, mode 600",
    ]);
    // The token file must be gone afterwards, whether the token was accepted or refused.
    expect((await readdir(folder)).filter((name) => name.endsWith(".token"))).toEqual([]);
  },
);

test("the input helper fits on a Windows command line", () => {
  // Windows limits a command line to 32,767 characters, and the whole script travels on it, so
  // growth of the source can break the start.
  expect(powerShellCommand(inputHelperScript(bundledFiles)).join(" ").length).toBeLessThan(32_000);
});

test("the input helper sends its steps, and releases what it holds after a failure, Stop and the end", async () => {
  const input = new InputHelper((await standInHosts(desktop.env)).env, loadFiles);
  onTestFinished(() => input.stop());
  const { events } = await watchInput(desktop);
  const stop = new AbortController();
  const { signal } = new AbortController();
  // Only presses, never releases: every release seen after one of these must come from the helper
  // itself.
  const press = (vk: number) => ({ op: "key", vk, up: false, ext: false }) as const;
  const leftDown = { op: "mouse", x: 10_248, y: 16_404, flags: 0x8003, data: 0 } as const;
  const longWait = { op: "wait", ms: 25_000 } as const;
  const expected: string[] = [];
  // Compares the entire history and not just the newest events, so a stray event from an earlier
  // step makes a later check fail.
  const expectMore = async (more: string) => {
    expected.push(more);
    await expect.poll(events).toBe(expected.join(" "));
  };

  // The answer is false and nothing is typed: the next check finds only the events of the second
  // text. There, "\r\n" counts as one Return.
  expect(await input.send([{ op: "type", text: "aB" }], signal)).toBe(false);
  expect(await input.send([{ op: "type", text: "a\r\n" }], signal)).toBe(true);
  await expectMore("+a -a +Return -Return");
  const noSuchKey = press(0xff);
  // The first key goes down before the second fails, so Control must be released although the call
  // rejects. The mouse button below is tested in the same way.
  await expect(input.send([press(17), noSuchKey], signal)).rejects.toThrow("SendInput failed");
  await expectMore("+Control_L -Control_L");
  await expect(input.send([leftDown, noSuchKey], signal)).rejects.toThrow("SendInput failed");
  await expectMore("+1@200,200 -1@200,200");

  // The wait keeps Shift down until Stop arrives. The last key must never be pressed, and the
  // history would show it. The error is caught as text here because it is looked at only at the
  // end.
  const stopped = input.send([press(16), longWait, press(65)], stop.signal).catch(String);
  await expectMore("+Shift_L");
  stop.abort(new Error("Stop"));
  await expectMore("-Shift_L");
  const ended = input.send([press(17), longWait, press(65)], signal).catch(String);
  await expectMore("+Control_L");
  // Ending the helper must release Control too, although this call's own signal is never aborted.
  await input.stop();
  await expectMore("-Control_L");
  expect([await stopped, await ended]).toEqual(["Error: Stop", "Error: The Windows input helper stopped."]);
});
