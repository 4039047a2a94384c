import { useCallback, useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";
import type { ComposerAttachment } from "./attachments.ts";

interface Message {
  readonly text: string;
  readonly items: readonly ComposerAttachment[];
}

/**
 * What has been written and not sent, for every composer of the window. It lives outside the
 * composers: a message that is under way when its tab is left must still end up sent or kept.
 */
export interface ComposerDraft extends Message {
  /** What is under way. It stays in the draft until it has been accepted. */
  readonly sending?: Message | undefined;
}

const emptyDraft: ComposerDraft = { text: "", items: [] };
const drafts = new Map<string, ComposerDraft>();
const changes = new Emitter();

export const readDraft = (key: string): ComposerDraft => drafts.get(key) ?? emptyDraft;

export function changeDraft(key: string, change: Partial<ComposerDraft>): void {
  const draft = { ...readDraft(key), ...change };
  if (isEmpty(draft) && !draft.sending) drafts.delete(key);
  else drafts.set(key, draft);
  notify();
}

const isEmpty = ({ text, items }: Message): boolean => text === "" && items.length === 0;

/** Whether there is anything that would be lost with the draft. */
export const hasDraft = (key: string): boolean => !isEmpty(withoutSent(readDraft(key)));

export function forgetDraft(key: string): void {
  if (drafts.delete(key)) notify();
}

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

/** A person who types does so faster; a pause brings the text over. */
const keepAfterMs = 200;

/**
 * A reload must not cost what has been written. The window's name outlives it, and unlike the page's storage
 * it is never written to the disk. A name that is given while the page unloads comes too late.
 */
export function keepDraftsOverReloads(): void {
  const { name } = window;
  const kept: readonly (readonly [string, Message])[] = name.startsWith("[") ? JSON.parse(name) : [];
  for (const [key, draft] of kept) drafts.set(key, draft);
  let timer = 0;
  changes.subscribe(() => {
    window.clearTimeout(timer);
    timer = window.setTimeout(() => {
      window.name = JSON.stringify([...drafts].map(([key, { text, items }]) => [key, { text, items }]));
    }, keepAfterMs);
  });
}

/** A text that the window puts into a composer, such as a message that was taken back. */
export interface DraftRequest {
  readonly text: string;
  /** The text joins what is in the composer instead of taking its place. */
  readonly isAddition?: true;
}

const takenRequests = new WeakSet<DraftRequest>();

/** Returns true once for each request: a composer that is made anew must not get the same text again. */
export function takeRequest(request: DraftRequest): boolean {
  if (takenRequests.has(request)) return false;
  takenRequests.add(request);
  return true;
}
