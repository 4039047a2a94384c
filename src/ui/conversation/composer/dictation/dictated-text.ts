import type { RefObject } from "react";
import { changeDraft, endSending, readDraft, startSending } from "../drafts.ts";
import { typeInto } from "../type-into.ts";
import { insertAtCaret } from "./insert-at-caret.ts";

/** Puts a dictated text at the caret, where undo can take it back. */
export function insertDictation(
  field: RefObject<HTMLTextAreaElement | null>,
  draftKey: string,
  spoken: string,
): void {
  const element = field.current;
  const { text: before } = readDraft(draftKey);
  const { selectionStart = before.length, selectionEnd = before.length } = element ?? {};
  const { text, padded, caret } = insertAtCaret(before, selectionStart, selectionEnd, spoken);
  if (element && typeInto(element, selectionStart, selectionEnd, padded))
    element.setSelectionRange(caret, caret);
  else changeDraft(draftKey, { text });
}

/** Sends a dictated text on its own; the draft stays as it is. Returns whether the text was accepted. */
export async function sendDictation(draftKey: string, send: () => Promise<boolean>): Promise<boolean> {
  if (readDraft(draftKey).sending) return false;
  startSending(draftKey, { text: "", items: [] });
  try {
    return await send();
  } finally {
    endSending(draftKey, false);
  }
}
