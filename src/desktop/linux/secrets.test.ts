/*
 * Tests sealed secrets against a real keyring on a private bus that is new for each test. The
 * tests differ in the state of the keyring: unlocked, locked, restarted, slow to answer or absent.
 * Where a question to the person matters, it is answered through the real prompter on a private
 * display, or merely counted by a fake one. A key must be there before anything can be encrypted,
 * and in a new keyring only `prepare` creates it.
 */
import { readFile } from "node:fs/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { openPrivateDisplay } from "../../../tests/support/private-display.ts";
import { startKeyring } from "../../../tests/support/start-keyring.ts";
import { runChild } from "../../shared/node/run-child.ts";
import { openSecrets } from "./secrets.ts";

let privateBus: PrivateBus;
beforeEach(async () => {
  privateBus = await openPrivateBus();
});
afterEach(() => privateBus.close());

test("what was sealed opens after a restart, and a changed byte is noticed", async () => {
  const stop = await startKeyring(privateBus, "secret");
  const before = await openSecrets(await privateBus.connect(), "App");
  // The new keyring holds no key yet, and opening only looks for one.
  expect(() => before.encrypt("too early")).toThrow();
  expect(await before.prepare()).toBe(true);
  const sealed = before.encrypt("clé 🔑");
  await stop();

  await startKeyring(privateBus, "secret");
  const after = await openSecrets(await privateBus.connect(), "App");
  // No `prepare` is needed this time: the key was stored before the restart and is found while
  // opening.
  expect(after.decrypt(sealed)).toBe("clé 🔑");
  // Sealing the same text twice must not give the same bytes.
  expect(after.encrypt("clé 🔑")).not.toEqual(sealed);
  const changed = Uint8Array.from(sealed);
  // Flipping one bit is certain to change the byte, whereas a fixed value might equal the one
  // already there.
  changed[changed.length - 1] = (changed.at(-1) ?? 0) ^ 1;
  expect(() => after.decrypt(changed)).toThrow();
  expect(() => after.decrypt(new Uint8Array(3))).toThrow();
  // Keys are kept per application name, so a second application on the same keyring gets its own
  // and can't open this text.
  const other = await openSecrets(await privateBus.connect(), "Other");
  await other.prepare();
  expect(() => other.decrypt(sealed)).toThrow();
});

test("a locked keyring that nobody can be asked about is unavailable", async () => {
  // Started without a password the keyring stays locked, and no prompter is on the bus to ask for
  // it.
  await startKeyring(privateBus);
  const secrets = await openSecrets(await privateBus.connect(), "App");
  expect(await secrets.prepare()).toBe(false);
  expect(secrets.isAvailable).toBe(false);
  expect(() => secrets.encrypt("text")).toThrow();
});

test("a locked keyring asks the person for its password", async () => {
  const stop = await startKeyring(privateBus, "secret");
  const earlier = await openSecrets(await privateBus.connect(), "App");
  await earlier.prepare();
  const sealed = earlier.encrypt("text");
  await stop();
  // The key is now stored, but in a keyring that is locked again.
  await startKeyring(privateBus);

  const display = await openPrivateDisplay();
  const env = { ...privateBus.env, DISPLAY: display.name };
  const service = "/usr/share/dbus-1/services/org.gnome.keyring.SystemPrompter.service";
  // The command comes from the prompter's own service file. It is started by hand so that it gets
  // the private display.
  const prompter = /^Exec=(.+)$/m.exec(await readFile(service, "utf8"))?.[1] ?? "";
  privateBus.start(prompter, [], { env });
  const bus = await privateBus.connect();
  // The keyring finds the prompter by this name, so it must be owned before anything asks a
  // question.
  await expect.poll(() => bus.hasOwner("org.gnome.keyring.SystemPrompter")).toBe(true);

  // Nothing is stored that it would open.
  const idle = await openSecrets(bus, "App", false);
  // With `mayUnlock` false this settles although nobody has typed a password.
  await idle.settled;

  // The windows open meanwhile.
  const secrets = await openSecrets(bus, "App");
  // The question is still unanswered here, so there is no key to decrypt with.
  expect(() => secrets.decrypt(sealed)).toThrow();
  let isOpen = false;
  void secrets.settled.then(() => {
    isOpen = true;
  });
  // What is typed before the box is ready gets lost, in part or whole.
  const type = async () => {
    // Selects what an earlier round may have left in the box, so that the typing replaces it
    // instead of adding to it.
    await runChild("xdotool", ["key", "ctrl+a"], { env });
    await runChild("xdotool", ["type", "secret"], { env });
    await runChild("xdotool", ["key", "Return"], { env });
    return isOpen;
  };
  // Types the password again and again until the keyring has opened; a round that came too early
  // does no harm.
  await expect.poll(type, { interval: 500 }).toBe(true);
  expect(secrets.decrypt(sealed)).toBe("text");
  await display.close();
});

test("the person is asked for a new keyring only when there is a secret to keep", async () => {
  await startKeyring(privateBus);
  const prompter = await privateBus.connect();
  let questions = 0;
  const ask = () => {
    questions += 1;
    return [];
  };
  const methods = { BeginPrompting: { takes: ["o"], answers: [], run: ask } };
  prompter.serve("/org/gnome/keyring/Prompter", [{ name: "org.gnome.keyring.internal.Prompter", methods }]);
  await prompter.takeName("org.gnome.keyring.SystemPrompter");

  // The person gets only 200 ms, so the question that is never answered makes `prepare` give up
  // soon.
  const limits = { keychainMs: 3_000, personMs: 200 };
  const secrets = await openSecrets(await privateBus.connect(), "App", true, limits);
  // Secrets count as available although no keyring exists yet, because one can still be created.
  // Finding that out must not ask anything.
  expect(secrets.isAvailable).toBe(true);
  expect(questions).toBe(0);
  // An unanswered question holds nothing up for ever.
  expect(await secrets.prepare()).toBe(false);
  expect(questions).toBe(1);
});

test("a keyring that answers after the start went on still counts", async () => {
  await startKeyring(privateBus, "secret");
  // With no time for the keychain, opening returns before the keyring has answered, and `prepare`
  // has to pick up the late answer.
  const limits = { keychainMs: 0, personMs: 60_000 };
  const secrets = await openSecrets(await privateBus.connect(), "App", true, limits);
  expect(await secrets.prepare()).toBe(true);
});

test("without a bus, or a keyring on it, there is none", async () => {
  expect((await openSecrets(undefined, "App")).isAvailable).toBe(false);
  expect((await openSecrets(await privateBus.connect(), "App")).isAvailable).toBe(false);
});
