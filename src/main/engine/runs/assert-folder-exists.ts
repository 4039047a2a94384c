import { stat } from "node:fs/promises";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** An agent in a folder that was moved away would cost money, and achieve nothing. */
export async function assertFolderExists(
  folder: string,
  { remote, noFolder }: Pick<ThreadSummary, "remote" | "noFolder">,
): Promise<void> {
  if (remote || noFolder) return;
  const status = await stat(folder).catch(() => undefined);
  if (!status?.isDirectory()) {
    throw new Error(translate("wb.app.projectFolderMissingError", { path: folder }));
  }
}
