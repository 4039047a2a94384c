import { stat } from "node:fs/promises";
import { blocksOf, type HistoryMessage, type ImageBlock, textOf } from "../../../agent/history.ts";
import type { ReturnedAttachments } from "../../../shared/threads/requests.ts";
import type { AttachmentMeta, UserItem } from "../../../shared/threads/thread-items.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/** Collects what came with a message, so that it can be sent again. To be called before the message is gone. */
export async function returnedAttachments(
  context: Pick<EngineContext, "threads" | "settings" | "runtime">,
  threadId: string,
  itemId: string,
): Promise<ReturnedAttachments> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  const item = thread.find("user", itemId);
  const { images: imageCount = 0, attachments = [] } = item ?? {};
  const images = item && imageCount > 0 ? await imagesOf(context, thread, item) : [];
  const files = (await Promise.all(attachments.map(findFile))).filter((file) => file !== undefined);
  return {
    files: [...images.map(describeImage), ...files],
    missing: imageCount + attachments.length - images.length - files.length,
  };
}

async function findFile({ name, path = "", size }: AttachmentMeta) {
  const status = path ? await stat(path).catch(() => undefined) : undefined;
  return status?.isFile() ? { name, type: "", bytes: size, path } : undefined;
}

function describeImage(dataUrl: string) {
  const [head = "", data = ""] = dataUrl.split(",", 2);
  const type = head.slice("data:".length, head.indexOf(";"));
  return { name: "", type, bytes: Buffer.byteLength(data, "base64"), path: "", dataUrl };
}

/** The thread itself only counts its images. They are in the agent's history, or still on their way there. */
async function imagesOf(
  { runtime }: Pick<EngineContext, "runtime">,
  { run, state }: LiveThread,
  item: UserItem,
): Promise<readonly string[]> {
  const { items, sessionId, seedMessages = [] } = state;
  const pending = [...seedMessages, ...(run?.undelivered ? [run.undelivered] : [])];
  const own = pending.find(({ itemId }) => itemId === item.id);
  if (own) return own.images ?? [];

  const said = (sessionId && (await runtime.readLiveMessages(sessionId))) || [];
  const isPending = (id: string) => pending.some(({ itemId }) => itemId === id);
  const sent = items.filter((each) => each.kind === "user" && each.images && !isPending(each.id));
  // Only the beginning of a history is ever shortened, so messages are counted from the end.
  const message = said.filter(hasImages).at(sent.findIndex(({ id }) => id === item.id) - sent.length);
  if (!message || !textOf(message).includes(item.text)) return [];
  return blocksOf(message, "image").map(toDataUrl);
}

const hasImages = (message: HistoryMessage) => blocksOf(message, "image").length > 0;

const toDataUrl = ({ mediaType, data }: ImageBlock) => `data:${mediaType};base64,${data}`;
