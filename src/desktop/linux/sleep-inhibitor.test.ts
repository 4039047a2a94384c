/*
 * Checks that sleep is prevented through the desktop's power service if the bus has one, else
 * through `systemd-inhibit`, and that the lock is given back. A connection to a private bus plays
 * the service and records its calls, while a shell script plays the program and writes a log. In
 * both cases the order of the entries matters: the request comes first, the release after it.
 */
import { chmod, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { keepAwake } from "./sleep-inhibitor.ts";

let privateBus: PrivateBus;
beforeEach(async () => {
  privateBus = await openPrivateBus();
});
afterEach(() => privateBus.close());

const request = () => ({ application: "App", reason: "Tasks are running", env: privateBus.env });

// `asked` lists the arguments of `Inhibit` in the order of the signature in `takes`. The two
// services differ in these and in the spelling of the release method.
test.each([
  {
    name: "org.gnome.SessionManager",
    path: "/org/gnome/SessionManager",
    takes: ["s", "u", "s", "u"],
    asked: ["App", 0, "Tasks are running", 4],
    release: "Uninhibit",
  },
  {
    name: "org.freedesktop.PowerManagement",
    path: "/org/freedesktop/PowerManagement/Inhibit",
    takes: ["s", "s"],
    asked: ["App", "Tasks are running"],
    release: "UnInhibit",
  },
])(
  "$name is asked, and told when sleep is all right again",
  async ({ name, path, takes, asked, release }) => {
    const service = await privateBus.connect();
    const calls: unknown[] = [];
    // Builds a method that notes its arguments and gives a fixed answer. `Inhibit` answers 42, and
    // the release must hand back that same number.
    const record =
      (answer: unknown[]) =>
      (...args: unknown[]) => {
        calls.push(args);
        return answer;
      };
    const methods = {
      Inhibit: { takes, answers: ["u"], run: record([42]) },
      [release]: { takes: ["u"], answers: [], run: record([]) },
    };
    // For one of the two services the interface name is longer than the bus name, and its path
    // shows which.
    const interfaceName = path.endsWith("Inhibit") ? `${name}.Inhibit` : name;
    service.serve(path, [{ name: interfaceName, methods }]);
    await service.takeName(name);

    // A lock that is released before the service has replied must not leak.
    keepAwake(await privateBus.connect(), request())();
    await expect.poll(() => calls).toEqual([asked, [42]]);
  },
);

test("without a desktop's power service the system is asked directly", async () => {
  const log = join(privateBus.folder, "log");
  const program = join(privateBus.folder, "systemd-inhibit");
  // Logs its arguments, drops the three options and runs the rest, which is `cat`. That ends when
  // its input is closed, so "released" is written only after the lock was let go.
  await writeFile(program, `#!/bin/sh\necho "$@" >> ${log}\nshift 3\n"$@"\necho released >> ${log}\n`);
  await chmod(program, 0o755);
  // The folder comes first so that the script is found before a real program, and the rest stays
  // because the script needs `cat`.
  const env = { ...privateBus.env, PATH: `${privateBus.folder}:${process.env.PATH}` };

  const release = keepAwake(await privateBus.connect(), { ...request(), env });
  const asked = "--what=sleep --who=App --why=Tasks are running cat\n";
  // The log doesn't exist until the script has started; until then it counts as empty and the poll
  // goes on.
  await expect.poll(() => readFile(log, "utf8").catch(() => "")).toBe(asked);
  release();
  await expect.poll(() => readFile(log, "utf8")).toBe(`${asked}released\n`);
});
