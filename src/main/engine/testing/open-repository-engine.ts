import { mkdtemp, rename } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { temporaryRepository } from "../../workspace/git/testing/temporary-repository.ts";
import { openTestEngine } from "./open-test-engine.ts";

type Options = NonNullable<Parameters<typeof openTestEngine>[0]>;

/** An engine whose tasks work in a repository with these files. */
export async function openRepositoryEngine(
  files: Readonly<Record<string, string>>,
  { subfolder = "", ...options }: Options & { readonly subfolder?: string } = {},
) {
  const top = await temporaryRepository(files);
  const folder = join(top, subfolder);
  const bin = await mkdtemp(join(tmpdir(), "trash-"));
  const opened = await openTestEngine({
    trash: (path) => rename(path, join(bin, basename(path))),
    ...options,
  });
  const { engine, request, idle, seen } = opened;
  return {
    ...opened,
    top,
    folder,
    bin,
    start: async (prompt = "Do it") =>
      idle(await engine.startThread(request({ prompt, projectPath: folder }))),
    /** Sends a message and waits for the end of its run. */
    async sendAndWait(threadId: string, prompt: string) {
      await opened.send(threadId, prompt);
      return seen(
        threadId,
        ({ running, items }) =>
          !running && items.some((item) => item.kind === "user" && item.text === prompt && item.run?.after),
      );
    },
  };
}

/** An agent's step that writes a file anew. */
export const writes = (path: string, text: string) => ({
  toolCalls: [{ name: "run_commands", input: { commands: [`printf '%s\\n' '${text}' > '${path}'`] } }],
});
