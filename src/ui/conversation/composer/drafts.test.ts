/*
 * Checks what remains of a draft after sending. The drafts live in one map for the whole module,
 * so each test uses a key of its own.
 */
import { expect, test } from "vitest";
import type { ComposerAttachment } from "./attachments.ts";
import { changeDraft, endSending, hasDraft, readDraft, startSending } from "./drafts.ts";

const file = (id: string): ComposerAttachment => ({ id, kind: "file", name: id, bytes: 1, path: `/${id}` });

test("after a message was accepted, what was written and attached meanwhile is still there", () => {
  changeDraft("a", { text: "First", items: [file("1"), file("2")] });
  startSending("a");
  expect(hasDraft("a")).toBe(false);
  changeDraft("a", { text: "First, and then" });
  // The new array holds the same attachment objects; sent ones are recognised by identity, not by
  // id.
  changeDraft("a", { items: [...readDraft("a").items, file("3")] });
  expect(hasDraft("a")).toBe(true);
  endSending("a", true);
  // A changed text stays whole; the part already sent isn't cut off.
  expect(readDraft("a").text).toBe("First, and then");
  expect(readDraft("a").items.map(({ id }) => id)).toEqual(["3"]);
});

test("a refused message stays whole, an accepted one leaves nothing behind", () => {
  changeDraft("b", { text: "Go", items: [file("1")] });
  startSending("b");
  endSending("b", false);
  expect(readDraft("b")).toMatchObject({ text: "Go", items: [{ id: "1" }] });
  startSending("b");
  endSending("b", true);
  expect(hasDraft("b")).toBe(false);
});
