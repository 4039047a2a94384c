/*
 * Builds a git repository of 500 folders with 100 small files each in a temporary folder and
 * commits it. The caller gets the path and has to delete the folder.
 */
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runChild } from "../../../src/shared/node/run-child.ts";

const folders = 500;
const filesInFolder = 100;
/** Found once in each folder. */
export const rareWord = "rareWord";

/** 50,000 files that all differ, as git stores equal ones only once. They are committed. */
export async function makeLargeRepository(): Promise<string> {
  const project = await mkdtemp(join(tmpdir(), "many-files-"));
  // Folder 43 becomes part-3/folder-43, so each of the 20 parts holds 25 folders.
  for (let folder = 0; folder < folders; folder++) {
    const path = join(project, `part-${folder % 20}/folder-${folder}`);
    await mkdir(path, { recursive: true });
    const files = Array.from({ length: filesInFolder }, (_, file) =>
      writeFile(
        join(path, `file-${file}.ts`),
        `export const ${file === 50 ? rareWord : "value"} = ${folder * filesInFolder + file};\n`,
      ),
    );
    // Waiting here keeps at most 100 files open at once.
    await Promise.all(files);
  }
  // Given per command, so the commit works without a git configuration and changes none.
  const identity = ["-c", "user.name=Ada", "-c", "user.email=ada@example.com"];
  for (const args of [
    ["init", "--quiet"],
    ["add", "."],
    [...identity, "commit", "--quiet", "-m", "first"],
  ]) {
    await runChild("git", args, { cwd: project });
  }
  return project;
}
