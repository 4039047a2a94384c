import type { Element, Root, Text } from "hast";

/** Written from right to left. */
const rightToLeft = /[\p{sc=Arabic}\p{sc=Hebrew}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}]/u;
const directed = new Set("p li h1 h2 h3 h4 h5 h6 td th blockquote ul ol table".split(" "));
/** Such a text often begins with the name of a product, and holds others. */
const neededShare = 0.3;

/** Texts without such letters need no direction for each of their parts. */
export const hasRightToLeft = (text: string): boolean => rightToLeft.test(text);

/** Lets each paragraph, list item, heading, cell and quote have the direction of most of its text. */
export const addDirections = () => (tree: Root) => void countLetters(tree);

interface Letters {
  readonly all: number;
  readonly rightToLeft: number;
}

function countLetters(node: Root | Element | Text): Letters {
  if (node.type === "text") {
    const letters = node.value.match(/\p{L}/gu) ?? [];
    return { all: letters.length, rightToLeft: letters.filter(hasRightToLeft).length };
  }
  let all = 0;
  let count = 0;
  for (const child of node.children) {
    // Code is written in Latin letters whatever the language.
    if (child.type !== "text" && (child.type !== "element" || child.tagName === "code")) continue;
    const letters = countLetters(child);
    all += letters.all;
    count += letters.rightToLeft;
  }
  if (node.type === "element" && directed.has(node.tagName)) {
    node.properties.dir = count > 0 && count >= all * neededShare ? "rtl" : "ltr";
  }
  return { all, rightToLeft: count };
}
