import { mkdir, mkdtemp, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { sideBySide } from "../../../shared/side-by-side.ts";
import type { RemoteChange, RemoteFiles } from "./remote-files.ts";

export interface MirroredFile {
  /** Absolute, on the server. */
  readonly path: string;
  readonly movedFrom?: string;
}

/**
 * Edits a server's files as if they were local: `edit` works on copies in a temporary folder that mirrors
 * their full paths. Changes go back to the server once all of them have succeeded.
 */
export async function editInMirror(
  files: RemoteFiles,
  touched: readonly MirroredFile[],
  signal: AbortSignal,
  edit: (mirror: string) => Promise<string>,
): Promise<string> {
  const mirror = await realpath(await mkdtemp(join(tmpdir(), "tavrino-remote-")));
  try {
    const paths = [...new Set(touched.map(({ path }) => path))];
    const contents = await sideBySide(paths, async (path) => {
      const content = await files.read(path, signal);
      if (content) {
        await mkdir(dirname(join(mirror, path)), { recursive: true });
        await writeFile(join(mirror, path), content);
      }
      return [path, content] as const;
    });
    const before = new Map(contents);
    const answer = await edit(mirror);
    signal.throwIfAborted();

    const changes: RemoteChange[] = [];
    for (const [path, old] of before) {
      const content = await readIfThere(join(mirror, path));
      if (content === old || (content && old?.equals(content))) continue;
      const movedFrom = touched.find((file) => file.path === path && file.movedFrom)?.movedFrom;
      changes.push({ path, content, ...(movedFrom && { movedFrom }) });
    }
    if (changes.length > 0) await files.change(changes, signal);
    return withoutMirror(answer, mirror);
  } catch (error) {
    if (error instanceof Error && error.message.includes(mirror)) {
      throw new Error(withoutMirror(error.message, mirror), { cause: error });
    }
    throw error;
  } finally {
    await rm(mirror, { recursive: true, force: true });
  }
}

/** Agents see only the paths on the server. */
const withoutMirror = (text: string, mirror: string) => text.replaceAll(mirror, "");

async function readIfThere(path: string): Promise<Buffer | undefined> {
  try {
    return await readFile(path);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}
