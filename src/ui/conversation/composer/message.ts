/*
 * Sorts attachments into images, by data URL, and paths, for those without one; an attachment with
 * neither is dropped.
 */
import type { MessageParts } from "../../../shared/threads/requests.ts";
import type { ComposerAttachment } from "./attachments.ts";

export const messageParts = (
  items: readonly ComposerAttachment[],
  files: readonly string[],
): Required<MessageParts> => ({
  images: items.flatMap(({ dataUrl }) => dataUrl ?? []),
  paths: items.flatMap(({ dataUrl, path }) => (dataUrl === undefined && path) || []),
  files,
});
