import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { writeFileAtomic } from "../../shared/node/write-file.ts";

/**
 * Returns the random id in a file, which is created when it is missing or holds anything else. If the file
 * can't be written, the id serves this process only.
 */
export async function readOrCreateId(path: string): Promise<string> {
  const stored = (await readFile(path, "utf8").catch(() => "")).trim();
  if (/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(stored)) return stored;
  const id = randomUUID();
  await writeFileAtomic(path, id).catch(() => {});
  return id;
}
