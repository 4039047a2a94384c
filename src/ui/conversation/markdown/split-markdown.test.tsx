/*
 * Checks the two promises of splitMarkdown: blocks rendered one by one give the same markup as the
 * whole text, and a growing text changes only its last block. The first is tested by rendering
 * both ways through react-markdown, the second by splitting every prefix of a sample.
 */
import { renderToStaticMarkup } from "react-dom/server";
import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import { expect, test } from "vitest";
import { type MarkdownBlock, splitMarkdown } from "./split-markdown.ts";

const html = (text: string) => renderToStaticMarkup(<Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>);

/**
 * A code block has lost its fences, so its markup is built by hand to match what the parser gives
 * for fenced code: a line break at the end unless it is empty, and a class only if a language is
 * named.
 */
const blockHtml = (block: MarkdownBlock) => {
  if (block.kind !== "code") return html(block.text);
  const name = block.language && `language-${block.language}`;
  return renderToStaticMarkup(
    <pre>
      <code className={name || undefined}>{block.text && `${block.text}\n`}</code>
    </pre>,
  );
};

const withoutBreaks = (markup: string) => markup.replace(/>\n+</g, "><").trim();

test.each([
  ["paragraphs and headings", "One\ntwo\n\n# Three\nfour\n\n\nfive"],
  ["a loose list", "- one\n\n- two\n\n  more of two\n\nafter"],
  ["a numbered list with code", "1. first\n\n   ```js\n   a();\n\n   b();\n   ```\n\n2. second\n\nafter"],
  ["lists of several kinds", "Intro:\n1. a\n   - b\n- c\n\n1. d\n\n* e\n+ f\n1) g"],
  ["code right after a list item", "- one\n```\nx\n\ny\n```\n- two"],
  ["a fence in a list item's own line", "- ```\n  x\n\n  - y\n  ```\n- two\n\nafter"],
  ["code with a longer fence", "````md\n```\ninner\n```\n````\nafter"],
  ["an open fence", "before\n\n```ts\nconst a = 1;\n\nconst b"],
  ["tildes and an indented fence", "  ~~~\n    a\n  b\n  ~~~\ntext ``` no fence"],
  ["indented code", "text\n\n    a\n\n    b\n\nafter"],
  ["a table and a quote", "| a | b |\n| - | - |\n| 1 | 2 |\n\n> quoted\n\n> again"],
  ["references", "See [the notes][n].\n\nAnd [n] here.\n\n[n]: https://example.org/notes"],
  [
    "references whose address has a line of its own",
    "See [The  Notes].\n\n[the notes]:\n  https://example.org",
  ],
  ["Windows line breaks", "one\r\n\r\n```js\r\nx\r\n```\r\n\r\ntwo"],
])("%s mean the same in blocks as in one piece", (_, text) => {
  // The splitter drops carriage returns itself, so only the text for the comparison needs them
  // removed.
  const whole = withoutBreaks(html(text.replaceAll("\r", "")));
  expect(withoutBreaks(splitMarkdown(text).map(blockHtml).join(""))).toBe(whole);
});

test("while a text grows only its last block changes", () => {
  const text = "# Title\n\nFirst.\n\n```ts\nlet a;\n```\n\n- one\n- two\n\nLast words";
  const whole = splitMarkdown(text);
  for (let length = 1; length <= text.length; length++) {
    // The last block is left out because it may still change its kind: "``" is text until a third
    // backtick makes it code.
    const finished = splitMarkdown(text.slice(0, length)).slice(0, -1);
    expect(finished).toEqual(whole.slice(0, finished.length));
  }
});
