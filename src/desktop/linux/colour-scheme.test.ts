/*
 * Plays the desktop's settings portal on a private bus and checks that the scheme is read at the
 * start and follows the portal's signals. The portal appears only after the first checks, which
 * need a bus without one.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { openColourScheme } from "./colour-scheme.ts";

let privateBus: PrivateBus;
beforeAll(async () => {
  privateBus = await openPrivateBus();
});
afterAll(() => privateBus.close());

test("the desktop's colour scheme is known from the start and followed", async () => {
  expect((await openColourScheme(undefined)).isDark).toBe(false);
  expect((await openColourScheme(await privateBus.connect())).isDark).toBe(false);

  const portal = await privateBus.connect();
  const path = "/org/freedesktop/portal/desktop";
  const name = "org.freedesktop.portal.Settings";
  const read = (group: unknown, key: unknown) => {
    const isScheme = group === "org.freedesktop.appearance" && key === "color-scheme";
    // This deprecated method wraps its result in two variants.
    return [["v", ["u", isScheme ? 1 : 0]]];
  };
  // Served before the name is taken, so whoever finds the name gets an answer.
  portal.serve(path, [{ name, methods: { Read: { takes: ["s", "s"], answers: ["v"], run: read } } }]);
  await portal.takeName("org.freedesktop.portal.Desktop");

  const scheme = await openColourScheme(await privateBus.connect());
  expect(scheme.isDark).toBe(true);
  const changes: boolean[] = [];
  scheme.onChange(() => changes.push(scheme.isDark));
  const change = (key: string, value: number) =>
    portal.emit(path, { interface: name, member: "SettingChanged" }, "ssv", [
      "org.freedesktop.appearance",
      key,
      ["u", value],
    ]);
  change("contrast", 0);
  // Both 2 and 0 mean not dark, so the second adds no change; from the dark start, the list
  // becomes false, then true.
  change("color-scheme", 2);
  change("color-scheme", 0);
  change("color-scheme", 1);
  await expect.poll(() => changes).toEqual([false, true]);
});
