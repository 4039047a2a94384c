/*
 * Checks how files become attachments: which go as pictures, where the limits cut in, what is
 * refused and how a kind is chosen. Files pass through addFile one at a time, each call getting
 * the result of the one before, so their order matters.
 */
import { expect, test } from "vitest";
import { compileIgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import {
  type AddedFiles,
  type AttachmentLimits,
  addFile,
  attachmentKindOfFile,
  type FileFacts,
  isSentAsPicture,
} from "./attachments.ts";

const limits: AttachmentLimits = {
  maxItems: 10,
  maxImageBytes: 1_000,
  ignoreRules: compileIgnorePatterns([".env*"]),
  root: "/project",
};
const file = (name: string, more: Partial<FileFacts> = {}): FileFacts => ({
  name,
  type: "",
  bytes: 100,
  path: `/project/${name}`,
  ...more,
});
const picture = (name: string) => file(name, { type: "image/png", dataUrl: "data:image/png;base64," });
/**
 * Carries items and messages along, so that a later file is judged against the earlier ones for
 * room and duplicates.
 */
const addAll = (files: readonly FileFacts[]): AddedFiles =>
  files.reduce<AddedFiles>((added, each) => addFile(added, each, limits), {
    items: [],
    messages: [],
    isFull: false,
  });

test.each([
  ["image/png", 1_000, true],
  ["image/webp", 10, true],
  ["image/png", 1_001, false],
  ["image/heic", 10, false],
  ["image/tiff", 10, false],
  ["image/bmp", 10, false],
  ["image/svg+xml", 10, false],
  ["application/pdf", 10, false],
])("of type %s and %i bytes a file is sent as a picture: %s", (type, bytes, expected) => {
  expect(isSentAsPicture(file("x", { type, bytes }), limits)).toBe(expected);
});

test("a seventh picture goes by its path, and an eleventh file not at all", () => {
  const names = Array.from({ length: 12 }, (_, index) => `${index}.png`);
  const { items, messages, isFull } = addAll(names.map(picture));
  // Files 0 to 5 keep their data URL, 6 to 9 fall back to their path, and 10 and 11 are refused.
  expect(items.map(({ dataUrl }) => dataUrl !== undefined)).toEqual([
    ...Array(6).fill(true),
    ...Array(4).fill(false),
  ]);
  // Both refusals add the same sentence, which the set reduces to one.
  expect([...new Set(messages)]).toEqual(["You can attach at most 10 files."]);
  expect(isFull).toBe(true);
});

test("what can't be attached says why, and the rest is attached once", () => {
  const { items, messages } = addAll([
    file(".env.local"),
    file("a.pdf"),
    file("a.pdf"),
    file("holiday", { isFolder: true }),
    file("", { path: "" }),
  ]);
  // The second a.pdf has a path that is attached already, so it is dropped without a message.
  expect(items.map(({ name }) => name)).toEqual(["a.pdf"]);
  expect(messages).toEqual([
    ".env.local: excluded by .tavrinoignore and cannot be attached.",
    "This is not a file: holiday",
    "Pasted file could not be attached; drag and drop it from your file manager instead.",
  ]);
});

test.each([
  ["notes.MD", "", "text"],
  ["data.bin", "text/plain", "text"],
  ["archive.zip", "application/zip", "archive"],
  ["Makefile", "", "file"],
  ["x.png", "application/pdf", "pdf"],
])("%j of type %j is of the kind %s", (name, type, kind) => {
  expect(attachmentKindOfFile(name, type)).toBe(kind);
});
