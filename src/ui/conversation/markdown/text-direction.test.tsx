/*
 * Renders Markdown to static HTML through the addDirections plugin and checks which dir each block
 * element gets, in document order.
 */
import { renderToStaticMarkup } from "react-dom/server";
import Markdown from "react-markdown";
import { expect, test } from "vitest";
import { addDirections } from "./text-direction.ts";

test("each part of an answer has the direction of most of its text", () => {
  const text = [
    "# Git",
    "Git هو نظام للتحكم في الإصدارات `git commit --all`",
    "Commit the file called ملف",
    "- Git هو نظام\n- one more step",
    "> שלום",
  ].join("\n\n");
  const html = renderToStaticMarkup(<Markdown rehypePlugins={[addDirections]}>{text}</Markdown>);
  // The list reaches exactly the needed share: 6 of its 20 letters are Arabic, and 20 * 0.3 is 6.
  expect(html.match(/<\w+ dir="\w+"/g)).toEqual([
    '<h1 dir="ltr"',
    '<p dir="rtl"',
    '<p dir="ltr"',
    '<ul dir="rtl"',
    '<li dir="rtl"',
    '<li dir="ltr"',
    '<blockquote dir="rtl"',
    '<p dir="rtl"',
  ]);
});
