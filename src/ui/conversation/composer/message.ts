import type { MessageParts } from "../../../shared/threads/requests.ts";
import type { ComposerAttachment } from "./attachments.ts";

/** "send" is for an idle task, "queue" waits for the end of the run, and "steer" joins the running turn. */
export type Delivery = "send" | "queue" | "steer";

export const messageParts = (
  items: readonly ComposerAttachment[],
  files: readonly string[],
): Required<MessageParts> => ({
  images: items.flatMap(({ dataUrl }) => dataUrl ?? []),
  paths: items.flatMap(({ dataUrl, path }) => (dataUrl === undefined && path) || []),
  files,
});
