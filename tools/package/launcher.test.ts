/*
 * Runs the launcher script with a search path that holds gdbus but no Node, and checks that it
 * exits with 1 and shows a notification about Node. A small notification server on a private bus
 * records the arguments of the calls it gets.
 */
import { mkdir, symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { runChild } from "../../src/shared/node/run-child.ts";
import { openPrivateBus } from "../../tests/support/private-bus.ts";

test("a file manager's user without Node is told what is missing", async () => {
  const privateBus = await openPrivateBus();
  onTestFinished(() => privateBus.close());
  const shown: unknown[][] = [];
  const notify = (...args: unknown[]) => {
    shown.push(args);
    // The one value answers the single "u" declared below, the notification's id.
    return [1];
  };
  const takes = ["s", "u", "s", "s", "s", "as", "a{sv}", "i"];
  const name = "org.freedesktop.Notifications";
  const server = await privateBus.connect();
  const methods = { Notify: { takes, answers: ["u"], run: notify } };
  server.serve("/org/freedesktop/Notifications", [{ name, methods }]);
  await server.takeName(name);

  // A desktop without notify-send.
  const programs = join(privateBus.folder, "few-programs");
  await mkdir(programs);
  await symlink("/usr/bin/gdbus", join(programs, "gdbus"));
  const launcher = join(import.meta.dirname, "files/tavrino");
  const { code } = await runChild("/bin/sh", [launcher], { env: { ...privateBus.env, PATH: programs } });
  expect(code).toBe(1);
  // Notify takes the summary as its fourth argument and the body as its fifth, so index 4 is the
  // body.
  expect(shown.map((args) => args[4])).toEqual([expect.stringContaining("needs Node")]);
});
