/**
 * Some texts of a few kilobytes take the Markdown parser, or the browser, seconds or even hours. These limits
 * lie far beyond what people and models write.
 */
const maxDepth = 60;
const maxMarks = 4_000;
const maxBrackets = 10_000;
const maxUnderlines = 500;

const listItem = /^\s*(?:[-*+]|\d{1,9}[.)])\s/;
const blank = /^[\s>]*$/;
const tableRule = /^(?=.*-)[\s|:>-]+$/;
/** Emphasis, or an address that becomes a link. */
const mark = /[*_~]+|@|:\/\//g;
/** Makes the line before a heading. */
const underline = /^[\s>]*(?:=+|-+)\s*$/;
const deepStart = new RegExp(String.raw`^(?:\s*(?:>|(?:[-*+]|\d{1,9}[.)])\s)){${maxDepth}}`);
const deepIndent = new RegExp(String.raw`^\s{${2 * maxDepth},}(?:[-*+]|\d{1,9}[.)])\s`);

/** Whether a block of Markdown could block the window for long. It is then shown as it is written. */
export function isTooIntricate(text: string): boolean {
  let cells = 0;
  let columns = 0;
  let marks = 0;
  let brackets = 0;
  let underlines = 0;
  for (const line of text.split("\n")) {
    if (deepStart.test(line) || deepIndent.test(line)) return true;
    if (blank.test(line)) columns = 0;
    else if (columns === 0 && tableRule.test(line)) columns = line.split("|").length;
    cells += columns;
    // The marks of a paragraph, a list item or a table row are matched with each other.
    if (columns > 0 || blank.test(line) || listItem.test(line)) {
      marks = 0;
      brackets = 0;
    }
    marks += line.match(mark)?.length ?? 0;
    brackets += line.match(/[[\]]/g)?.length ?? 0;
    if (underline.test(line)) underlines++;
    if (marks > maxMarks || brackets > maxBrackets || underlines > maxUnderlines) return true;
  }
  // Short rows are filled up to the width of the table, so that few characters can make many cells.
  return cells > text.length;
}
