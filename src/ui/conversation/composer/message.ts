import type { ComposerAttachment } from "./attachments.ts";

/** What goes along with the text of a message. */
export interface MessageParts {
  /** Pictures as data addresses. */
  readonly images: readonly string[];
  /** Attached files anywhere on the disk. */
  readonly paths: readonly string[];
  /** Mentioned files, relative to the project. */
  readonly files: readonly string[];
}

/** To a task that waits; for the end of the running turn; into the running turn. */
export type Delivery = "send" | "queue" | "steer";

export const messageParts = (
  items: readonly ComposerAttachment[],
  files: readonly string[],
): MessageParts => ({
  images: items.flatMap(({ dataUrl }) => dataUrl ?? []),
  paths: items.flatMap(({ dataUrl, path }) => (dataUrl === undefined && path) || []),
  files,
});
