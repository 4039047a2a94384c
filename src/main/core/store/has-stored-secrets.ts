import { readFile } from "node:fs/promises";
import { join } from "node:path";

/** Whether the settings hold a key or password. The start needs to know before it has read them. */
export async function hasStoredSecrets(userData: string): Promise<boolean> {
  const text = await readFile(join(userData, "settings.json"), "utf8").catch(() => "");
  return /"encrypted\w*":\s*"/.test(text);
}
