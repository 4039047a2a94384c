import { constants } from "node:fs";
import { lstat, mkdir, open, readFile, realpath, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { isInside } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";

const dataFolder = ".orvane";

/**
 * Returns the folder into which outside files are copied for the agent. A repository could contain a link of
 * that name, which might lead anywhere.
 */
export async function attachmentsFolder(cwd: string): Promise<string> {
  const root = await realpath(cwd);
  let folder = root;
  for (const name of [dataFolder, "attachments"]) {
    folder = join(folder, name);
    await mkdir(folder).catch(unless("EEXIST"));
    if (!(await lstat(folder)).isDirectory()) {
      throw new Error(translate("core.attachments.notADirectory", { path: relative(root, folder) }));
    }
  }
  if (!isInside(root, await realpath(folder))) throw new Error(translate("core.attachments.outsideProject"));
  return folder;
}

/** Hides the folder from git. A failure is harmless: the files are still there. */
export async function hideFromGit(cwd: string, folder: string): Promise<void> {
  try {
    const repository = await lstat(join(cwd, ".git")).catch(unless("ENOENT"));
    if (repository?.isDirectory()) await excludeDataFolder(join(cwd, ".git", "info"));
    // A worktree or a subfolder of a repository, whose exclude file is elsewhere and not ours to change.
    else await writeFile(join(folder, ".gitignore"), "*\n", { flag: "wx" }).catch(unless("EEXIST"));
  } catch (error) {
    console.error(`Git will list the attachments in ${cwd}`, error);
  }
}

async function excludeDataFolder(infoFolder: string): Promise<void> {
  const path = join(infoFolder, "exclude");
  const info = await lstat(infoFolder).catch(unless("ENOENT"));
  const list = await lstat(path).catch(unless("ENOENT"));
  if ((info && !info.isDirectory()) || (list && !list.isFile())) return;
  const text = list ? await readFile(path, "utf8") : "";
  const line = `${dataFolder}/`;
  if (text.split(/\r?\n/).includes(line)) return;
  await mkdir(infoFolder, { recursive: true });
  const { O_APPEND, O_CREAT, O_WRONLY, O_NOFOLLOW = 0 } = constants;
  const file = await open(path, O_APPEND | O_CREAT | O_WRONLY | O_NOFOLLOW, 0o644);
  try {
    await file.write(`${text === "" || text.endsWith("\n") ? "" : "\n"}${line}\n`);
  } finally {
    await file.close();
  }
}

const unless = (code: string) => (error: unknown) => {
  if (errorCode(error) !== code) throw error;
  return undefined;
};
