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
