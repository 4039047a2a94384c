/*
 * Checks that `providerSchema` adds missing `properties`, keeps a plain object schema as it is,
 * and merges the properties of alternatives at the top into the schema's own.
 */
import { expect, test } from "vitest";
import { providerSchema } from "./tool-schema.ts";

const type = "object";
const text = { type: "string" };

test.each([
  [{ type }, { type, properties: {} }],
  [
    { type, properties: { a: text }, required: ["a"] },
    { type, properties: { a: text }, required: ["a"] },
  ],
  [
    { type, anyOf: [{ properties: { url: text } }, { properties: { path: text } }], properties: { a: text } },
    { type, properties: { url: text, path: text, a: text } },
  ],
])("a server's schema %j becomes %j", (given, expected) => {
  expect(providerSchema(given)).toEqual(expected);
});
