/** What all systems check before they open something. */
import { lstat } from "node:fs/promises";
import { dirname, resolve } from "node:path";

/** Returns the address in its normal form. Throws unless it is http or https. */
export function webAddress(address: string): string {
  const { protocol, href } = new URL(address);
  if (protocol !== "https:" && protocol !== "http:") throw new Error(`Not a web address: ${address}`);
  return href;
}

/** Returns the absolute path, which no program takes for an option. Rejects when nothing is there. */
export async function existingPath(path: string): Promise<string> {
  await lstat(path);
  return resolve(path);
}

/** The closest folder above the path that exists. */
export async function nearestFolder(path: string): Promise<string> {
  const folder = dirname(resolve(path));
  // The root of a drive that has been removed does not exist either.
  return folder === resolve(path) || (await exists(folder)) ? folder : nearestFolder(folder);
}

export const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );
