import type { PrivateBus } from "./private-bus.ts";
import { waitFor } from "./wait-for.ts";

/**
 * Starts a real keyring daemon on the bus, with its data in the bus's folder. It is unlocked with a password,
 * locked without one. Returns the function that stops it.
 */
export async function startKeyring(privateBus: PrivateBus, password?: string): Promise<() => Promise<void>> {
  const args = ["--foreground", "--components=secrets", ...(password === undefined ? [] : ["--unlock"])];
  const keyring = privateBus.start("gnome-keyring-daemon", args, { stdio: ["pipe", "ignore", "ignore"] });
  keyring.stdin?.end(password);
  const bus = await privateBus.connect();
  const isThere = () => bus.hasOwner("org.freedesktop.secrets");
  await waitFor("the keyring", isThere);
  return async () => {
    keyring.kill();
    await waitFor("the end of the keyring", async () => !(await isThere()));
  };
}
