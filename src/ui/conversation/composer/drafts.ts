import { useCallback, useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";
import type { ReturnedAttachments } from "../../../shared/threads/requests.ts";
import type { ComposerAttachment } from "./attachments.ts";

interface Message {
  readonly text: string;
  readonly items: readonly ComposerAttachment[];
}

/**
 * Unsent text and attachments, for every composer of the window. They live outside the components, so that a
 * message being sent when its tab is left still ends up sent or kept.
 */
export interface ComposerDraft extends Message {
  /** The message being sent. It stays in the draft until it has been accepted. */
  readonly sending?: Message | undefined;
  /** The text takes the place of an earlier one, so it counts when it is empty too. */
  readonly isCorrection?: true;
}

/** For the new text of a queued message. */
export const correctionDraftKey = (queueId: string): string => `queued:${queueId}`;

const emptyDraft: ComposerDraft = { text: "", items: [] };
const drafts = new Map<string, ComposerDraft>();
const changes = new Emitter();

export const readDraft = (key: string): ComposerDraft => drafts.get(key) ?? emptyDraft;

export function changeDraft(key: string, change: Partial<ComposerDraft>): void {
  const draft = { ...readDraft(key), ...change };
  if (isEmpty(draft) && !draft.sending && !draft.isCorrection) drafts.delete(key);
  else drafts.set(key, draft);
  notify();
}

const isEmpty = ({ text, items }: Message): boolean => text === "" && items.length === 0;

/** Whether there is anything that would be lost with the draft. */
export const hasDraft = (key: string): boolean => !isEmpty(withoutSent(readDraft(key)));

/** Returns a function that brings it back. */
export function forgetDraft(key: string): () => void {
  const draft = withoutSending(readDraft(key));
  if (drafts.delete(key)) notify();
  return () => changeDraft(key, draft);
}

const withoutSending = ({ sending: _, ...draft }: ComposerDraft): ComposerDraft => draft;

export function startSending(key: string, { text, items }: Message = readDraft(key)): void {
  changeDraft(key, { sending: { text, items } });
}

/** What was accepted leaves the draft. What was written or attached meanwhile stays. */
export function endSending(key: string, isAccepted: boolean): void {
  const draft = readDraft(key);
  changeDraft(key, { ...(isAccepted && withoutSent(draft)), sending: undefined });
}

const withoutSent = ({ text, items, sending }: ComposerDraft): Message => ({
  text: text === sending?.text ? "" : text,
  items: items.filter((item) => !sending?.items.includes(item)),
});

export function useDraft(key: string): ComposerDraft {
  return useSyncExternalStore(
    changes.subscribe,
    useCallback(() => readDraft(key), [key]),
  );
}

function notify(): void {
  changes.emit();
}

/** Drafts are saved after this pause in typing. */
const keepAfterMs = 200;

/**
 * Keeps drafts across a reload in `window.name`, which survives it and, unlike the page's storage, is never
 * written to disk. Setting the name during unload would be too late.
 */
export function keepDraftsOverReloads(): void {
  const { name } = window;
  const kept: readonly (readonly [string, ComposerDraft])[] = name.startsWith("[") ? JSON.parse(name) : [];
  for (const [key, draft] of kept) drafts.set(key, draft);
  let timer = 0;
  changes.subscribe(() => {
    window.clearTimeout(timer);
    timer = window.setTimeout(() => {
      window.name = JSON.stringify([...drafts].map(([key, draft]) => [key, withoutSending(draft)]));
    }, keepAfterMs);
  });
}

/** A text that the window puts into a composer, such as a message that was taken back. */
export interface DraftRequest {
  readonly text: string;
  /** Joins what is attached already. */
  readonly attachments?: ReturnedAttachments;
  /** The text joins what is in the composer instead of taking its place. */
  readonly isAddition?: true;
}

const takenRequests = new WeakSet<DraftRequest>();

/** Returns true once for each request, so that a remounted composer doesn't insert the same text again. */
export function takeRequest(request: DraftRequest): boolean {
  if (takenRequests.has(request)) return false;
  takenRequests.add(request);
  return true;
}
