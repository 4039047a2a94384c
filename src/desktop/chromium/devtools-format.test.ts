/*
 * Checks the encoder, the decoder and the splitter against each other. Most tests encode an
 * object, join the pieces and decode or split the result; one feeds hand-written bytes, because
 * the encoder itself writes neither the short envelope head nor UTF-16 text.
 */
import { expect, test } from "vitest";
import { decodeMessage, encodeMessage, MessageSplitter, PreparedText } from "./devtools-format.ts";

/**
 * The numbers sit on borders of the encoding: 23 and -1 fit into one byte, 24 and -25 need five,
 * and 2 ** 31 goes as a double.
 */
const sample = {
  id: 70_000,
  method: "Some.command",
  params: {
    empty: "",
    text: "ş 漢 😀",
    long: "x".repeat(3_000),
    numbers: [0, 23, 24, -1, -25, 2 ** 31, 0.5, -1e300],
    flags: [true, false, null],
    bytes: Buffer.from([0, 255, 1]),
    manyBytes: Buffer.alloc(1_000, 7),
    nested: { list: [{ a: [] }, {}] },
  },
};

test("a message arrives as it was sent", () => {
  expect(decodeMessage(Buffer.concat(encodeMessage(sample)))).toEqual(sample);
  const prepared = encodeMessage({ text: new PreparedText("ş".repeat(1_000)), missing: undefined });
  expect(decodeMessage(Buffer.concat(prepared))).toEqual({ text: "ş".repeat(1_000) });
});

test("text in UTF-16, and envelopes of older browsers, are read", () => {
  // {"a": "é"} with a two-byte envelope head and the text in a byte string.
  const older = Buffer.from("d85a00000007bf616142e900ff", "hex");
  expect(decodeMessage(older)).toEqual({ a: "é" });
  expect(new MessageSplitter().add(Buffer.concat([older, older]))).toEqual([older, older]);
});

test("a name that a page chose can't change what a record is", () => {
  const message = Object.fromEntries([["__proto__", { isTrusted: true }]]);
  const decoded = decodeMessage(Buffer.concat(encodeMessage(message))) as { isTrusted?: boolean };
  expect(decoded.isTrusted).toBeUndefined();
});

test.each([1, 3, 10, 4_096, 1_000_000])("messages are found in pieces of %i bytes", (size) => {
  const one = Buffer.concat(encodeMessage(sample));
  const stream = Buffer.concat([one, one, one]);
  const splitter = new MessageSplitter();
  const found: Buffer[] = [];
  // Pieces of 1 and 3 bytes cut through the envelope heads, while 1,000,000 delivers all three
  // messages at once.
  for (let at = 0; at < stream.length; at += size)
    found.push(...splitter.add(stream.subarray(at, at + size)));
  expect(found.map((message) => message.equals(one))).toEqual([true, true, true]);
});
