/*
 * Checks that a change found between two values, once applied to the first, gives the second, and
 * that it carries little beyond the difference. Unchanged parts must also keep their identity.
 */
import { expect, test } from "vitest";
import { applyChange, findChange } from "./value-change.ts";

const item = (text: string) => ({ id: text, text });
const [a, b, c] = [item("a"), item("b"), item("c")];

test.each([
  ["a text that grows", { items: [a, item("b")] }, { items: [a, { ...b, text: "b and more" }] }, " and more"],
  ["a new entry", { items: [a, b] }, { items: [a, b, c] }, "c"],
  ["an entry before the last one", { items: [a, c] }, { items: [a, b, c] }, "b"],
  ["entries that go", { items: [a, b, c] }, { items: [a] }, ""],
  ["fields that come and go", { x: 1, y: [1, 2] }, { y: [1, 3], z: undefined }, ""],
  ["another kind of value", { x: { y: 1 } }, { x: [1] }, ""],
  ["lists and texts in lists", [["a"], "b"], [["a", "c"], "bd"], ""],
  ["nothing before", undefined, { items: [a] }, "a"],
])("%s travels alone", (_name, from, to, text) => {
  // No change is reported as undefined; setting the old value again stands in for it.
  const change = findChange(from, to) ?? { set: from };
  expect(applyChange(from, change)).toEqual(to);
  // Entries other than the expected one must not appear in the serialized change. Rows with an
  // empty text skip this.
  const sent = JSON.stringify(change);
  for (const { text: other } of [a, b, c])
    if (text && other !== text) expect(sent).not.toContain(`"${other}"`);
});

test("what has not changed stays the same object, and dangerous names do no harm", () => {
  // JSON.parse creates "__proto__" as an ordinary own key, whereas an object literal would set the
  // prototype.
  const from = { items: [a, b], input: JSON.parse('{"__proto__": {"x": 1}}') };
  const to = { ...from, items: [a, c], input: JSON.parse('{"__proto__": {"x": 2}}') };
  const result = applyChange(from, findChange(from, to) ?? { set: from }) as typeof from;
  expect(result.items[0]).toBe(a);
  expect(JSON.stringify(result)).toBe(JSON.stringify(to));
  expect(findChange(from, from)).toBeUndefined();
});
