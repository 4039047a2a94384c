import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { openSecrets } from "./secrets.ts";

let privateBus: PrivateBus;
beforeEach(async () => {
  privateBus = await openPrivateBus();
});
afterEach(() => privateBus.close());

/** The real keyring of a desktop. Without a password it stays locked. */
async function startKeyring(password?: string): Promise<() => void> {
  const args = ["--foreground", "--components=secrets", ...(password ? ["--unlock"] : [])];
  const keyring = privateBus.start("gnome-keyring-daemon", args, { stdio: ["pipe", "ignore", "ignore"] });
  keyring.stdin?.end(password);
  const bus = await privateBus.connect();
  await expect.poll(() => bus.hasOwner("org.freedesktop.secrets")).toBe(true);
  return async () => {
    keyring.kill();
    await expect.poll(() => bus.hasOwner("org.freedesktop.secrets")).toBe(false);
  };
}

test("what was sealed opens after a restart, and a changed byte is noticed", async () => {
  const stop = await startKeyring("secret");
  const before = await openSecrets(await privateBus.connect(), "App");
  expect(before.isAvailable).toBe(true);
  const sealed = before.encrypt("clé 🔑");
  await stop();

  await startKeyring("secret");
  const after = await openSecrets(await privateBus.connect(), "App");
  expect(after.decrypt(sealed)).toBe("clé 🔑");
  expect(after.encrypt("clé 🔑")).not.toEqual(sealed);
  const changed = Uint8Array.from(sealed);
  changed[changed.length - 1] = (changed.at(-1) ?? 0) ^ 1;
  expect(() => after.decrypt(changed)).toThrow();
  expect(() => after.decrypt(new Uint8Array(3))).toThrow();
  const other = await openSecrets(await privateBus.connect(), "Other");
  expect(() => other.decrypt(sealed)).toThrow();
});

test("a locked keyring that nobody can be asked about is unavailable", async () => {
  await startKeyring();
  const secrets = await openSecrets(await privateBus.connect(), "App");
  expect(secrets.isAvailable).toBe(false);
  expect(() => secrets.encrypt("text")).toThrow();
});

test("a question to which the person does not react does not hold the start up for ever", async () => {
  await startKeyring();
  const prompter = await privateBus.connect();
  let questions = 0;
  const ask = () => {
    questions += 1;
    return [];
  };
  const methods = { BeginPrompting: { takes: ["o"], answers: [], run: ask } };
  prompter.serve("/org/gnome/keyring/Prompter", [{ name: "org.gnome.keyring.internal.Prompter", methods }]);
  await prompter.takeName("org.gnome.keyring.SystemPrompter");

  const limits = { keyringMs: 200, personMs: 100 };
  const secrets = await openSecrets(await privateBus.connect(), "App", limits);
  expect(secrets.isAvailable).toBe(false);
  expect(questions).toBe(1);
});

test("a keyring that answers after the start went on still counts", async () => {
  await startKeyring("secret");
  const secrets = await openSecrets(await privateBus.connect(), "App", { keyringMs: 0, personMs: 0 });
  expect(secrets.isAvailable).toBe(false);
  await expect.poll(() => secrets.isAvailable).toBe(true);
});

test("without a bus, or a keyring on it, there is none", async () => {
  expect((await openSecrets(undefined, "App")).isAvailable).toBe(false);
  expect((await openSecrets(await privateBus.connect(), "App")).isAvailable).toBe(false);
});
