/*
 * Renders whole answers to static markup and checks that cutting them into blocks doesn't show:
 * long tables, long lists and footnotes must read as if parsed in one piece. The first tests look
 * only for markup that must be absent; the later ones compare a reduced outline.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { MarkdownView } from "./markdown-view.tsx";

test.each([
  ["a link whose text is its address in code opens once", "[`https://a.org`](https://a.org)", /<button/],
  ["an SVG is not drawn", "![a](data:image/svg+xml,%3Csvg/%3E)", /<img/],
  [
    "a table with too many cells stays text",
    `${"|a".repeat(99)}\n${"|-".repeat(99)}${"\n|".repeat(99)}`,
    /<td/,
  ],
])("%s", (_, text, unwanted) => {
  expect(renderToStaticMarkup(<MarkdownView text={text} />)).not.toMatch(unwanted);
});

const lines = (count: number, line: (number: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index + 1)).join("\n");
const render = (text: string) => renderToStaticMarkup(<MarkdownView text={text} />);
/** What a person reads, and where. */
const outline = (text: string) =>
  render(text)
    .replace(/<(\/?\w+)([^>]*)>/g, (_, tag, given) => `<${tag}${/ start="\d+"/.exec(given)?.[0] ?? ""}>`)
    .replace(/\n+/g, "")
    .replace(/ +(?=<\/)/g, "");

// The 120 rows are parsed as 50, 50 and 20. Each part needs its own copy of the definition of "l",
// or [x][l] would stay plain text there.
test("a long table that is parsed in parts is one table", () => {
  const html = outline(
    `| a | b |\n|-|-|\n${lines(120, (row) => `| ${row} | [x][l] |`)}\n\n[l]: https://a.org`,
  );
  expect(html.match(/<table>|<thead>/g)).toEqual(["<table>", "<thead>"]);
  expect(Array.from(html.matchAll(/<tr><td>(\d+)<\/td><td><span>x/g), ([, row]) => Number(row))).toEqual(
    Array.from({ length: 120 }, (_, index) => index + 1),
  );
});

test("a long list that is parsed in parts goes on counting", () => {
  // Many models number every item with 1.
  const html = outline(`Steps:\n${lines(70, (item) => `1. Item ${item}\n   1. inner`)}`);
  // Blocks hold 30, 30 and 10 items. Their starts are counted, 1 + 30 and 1 + 60, not read from
  // the text.
  expect(html.match(/<ol[^>]*><li>Item \d+/g)).toEqual([
    "<ol><li>Item 1",
    '<ol start="31"><li>Item 31',
    '<ol start="61"><li>Item 61',
  ]);
  // Inner lists must not take over the start of the block around them.
  expect(html.match(/<ol><li>inner/g)).toHaveLength(70);
});

test("footnotes are numbered over the whole text, and stand at its end", () => {
  const html = outline(
    "One[^why].\n\n- Two[^b] [^Why] [^c]\n\n[^b]: second[^d]\n[^why]: first\n\n    more\n[^d]: third",
  );
  // "why" is referred to first and gets 1, though it is defined second. "d" gets 3, as only a note
  // refers to it, and [^c] has no note and stays text.
  expect(html).toBe(
    "<div><p>One<sup>1</sup>.</p><ul><li>Two<sup>2</sup> <sup>1</sup> [^c]</li></ul>" +
      "<section><span></span><ol><li><p>first</p><p>more</p></li><li><p>second<sup>3</sup></p></li><li><p>third</p></li></ol></section></div>",
  );
});
