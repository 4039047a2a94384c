import type { PrivateBus } from "./private-bus.ts";
import { waitFor } from "./wait-for.ts";

/**
 * Starts the keyring of a real desktop on the bus; what it keeps lies in the folder of the bus. With a
 * password it is unlocked, without one locked. The answered function ends it.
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
