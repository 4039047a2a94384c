import { listFiles } from "../files/list-files.ts";
import { readProjectFile } from "../files/read-file.ts";
import type { SearchEngine } from "./hit-collector.ts";

const maxFiles = 3_000;

/** Reads the files itself, for a computer without any program that searches. */
export const searchFiles: SearchEngine = async ({ project, query, prefs, hits }) => {
  const wanted = query.toLowerCase();
  const files = await listFiles(project, prefs, Math.min(prefs.fileListLimit, maxFiles));
  for (const path of files) {
    if (hits.isFull) break;
    // What can't be read has no hits.
    const file = await readProjectFile(project, path, prefs).catch(() => undefined);
    for (const [index, line] of (file?.content.split("\n") ?? []).entries()) {
      if (line.toLowerCase().includes(wanted)) hits.add(path, index + 1, line);
    }
  }
  return true;
};
