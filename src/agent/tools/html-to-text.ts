/*
 * Turns a page's tags and text, as htmlparser2 reports them, into Markdown in one pass. Opening an
 * element returns the action for its end; these actions wait on a stack, so each end undoes what
 * its own start changed. Breaks, blanks, markers and opening signs stay pending until the next
 * text, which lets an empty heading or link vanish. Main parts are ranges of indexes into the list
 * of output pieces, so the choice between them and the whole page can wait until the end.
 */
import { Parser } from "htmlparser2";
import { createYielder } from "../../shared/node/pause.ts";

const pieceSize = 32 * 1024;
/** No real page is nested deeper. Each further element would cost more time than the one before. */
const maxDepth = 5_000;
/** A main part with less text than this is only a frame that scripts would fill. */
const minMainLength = 200;

const silent = new Set(
  "head script style noscript template svg math iframe object audio video canvas select textarea button nav".split(
    " ",
  ),
);
const blocks = new Set(
  `address article aside blockquote dd details div dl dt fieldset figcaption figure footer form header main
  p section summary table`.split(/\s+/),
);

/**
 * A web page as Markdown for a model: its main part where it names one, without navigation and scripts.
 * Works piece by piece, so that a large page holds nothing else up.
 */
export async function htmlToText(html: string, address: string): Promise<string> {
  const writer = new PageWriter(address);
  const open: (() => void)[] = [];
  const parser = new Parser({
    onopentag: (name, attributes) => open.push(writer.open(name, attributes)),
    onclosetag: () => open.pop()?.(),
    ontext: (text) => writer.text(text),
  });
  const pause = createYielder();
  // Depth is checked between pieces only. Once it is reached, the rest of the page is dropped, and
  // `end` closes what is still open, which runs the waiting actions.
  for (let start = 0; start < html.length && open.length < maxDepth; start += pieceSize) {
    await pause();
    parser.write(html.slice(start, start + pieceSize));
  }
  parser.end();
  return writer.finish();
}

/**
 * `to` is exclusive and stays infinite while the element is open, so `slice` then reads to the
 * end.
 */
interface Part {
  readonly from: number;
  to: number;
}

const nothing = () => {};

class PageWriter {
  private readonly address: string;
  private readonly pieces: string[] = [];
  private readonly mains: Part[] = [];
  private readonly articles: Part[] = [];
  private title = "";
  private isTitle = false;
  /**
   * A depth, not a flag: a link inside a navigation raises it to 2, and text counts again only
   * once it is back at 0.
   */
  private silence = 0;
  private preformatted = 0;
  private cells = 0;
  private readonly lists: { next: number | undefined }[] = [];
  // Pending output before the next text: line breaks or a space, a line's marker, an opened "[" or "`".
  private breaks = 0;
  private hasBlank = false;
  private lineMark = "";
  private opener = "";

  constructor(address: string) {
    this.address = address;
  }

  /** Returns what to do at the element's end. */
  open(name: string, attributes: Readonly<Record<string, string>>): () => void {
    // Comes before the check for silence because a title stands in the silent head. Once one has
    // text, later ones are not collected.
    if (name === "title" && !this.title) return this.openTitle();
    if (
      this.silence > 0 ||
      silent.has(name) ||
      "hidden" in attributes ||
      attributes["aria-hidden"] === "true"
    ) {
      this.silence++;
      return () => this.silence--;
    }
    if (/^h[1-6]$/.test(name)) return this.openBlock(`${"#".repeat(Number(name[1]))} `);
    switch (name) {
      case "a":
        return this.openInline("[", `](${this.absolute(attributes.href)})`, !this.absolute(attributes.href));
      case "code":
        return this.openInline("`", "`", this.preformatted > 0);
      case "pre":
        return this.openPreformatted();
      case "ul":
      case "ol":
        return this.openList(name === "ol" ? Number(attributes.start ?? 1) || 1 : undefined);
      case "li":
        return this.openItem();
      case "tr":
        this.breakLine(1);
        this.cells = 0;
        return nothing;
      case "td":
      case "th":
        if (this.cells++ > 0) this.pieces.push(" | ");
        return nothing;
      case "br":
        this.breaks = Math.min(2, this.breaks + 1);
        return nothing;
      case "img":
        if (attributes.alt?.trim()) this.put(`[picture: ${attributes.alt.trim()}]`);
        return nothing;
    }
    const isMain = name === "main" || attributes.role === "main";
    if (!isMain && !blocks.has(name)) return nothing;
    const close = this.openBlock("");
    if (!isMain && name !== "article") return close;
    const part = { from: this.pieces.length, to: Number.POSITIVE_INFINITY };
    (isMain ? this.mains : this.articles).push(part);
    return () => {
      part.to = this.pieces.length;
      close();
    };
  }

  text(text: string): void {
    if (this.isTitle) this.title += text;
    if (this.silence > 0) return;
    if (this.preformatted > 0) {
      // The line break right after the element's start does not count.
      this.put(this.lineMark ? text.replace(/^\r?\n/, "") : text);
      return;
    }
    const words = text.replace(/\s+/g, " ");
    // Blanks at the edges are remembered, not written: "a " and "b" from neighbouring elements
    // give "a b", while a blank before a line break vanishes.
    if (words.startsWith(" ")) this.hasBlank = true;
    if (words === " " || words === "") return;
    this.put(words.trim());
    this.hasBlank = words.endsWith(" ");
  }

  finish(): string {
    const textOf = ({ from, to }: Part) => this.pieces.slice(from, to).join("").trim();
    // An article counts only if the page has no other; main parts are tried first.
    const parts = [...this.mains, ...(this.articles.length === 1 ? this.articles : [])].map(textOf);
    const text = parts.find((part) => part.length >= minMainLength) ?? this.pieces.join("").trim();
    const title = this.title.replace(/\s+/g, " ").trim();
    return title ? `Title: ${title}\n\n${text}` : text;
  }

  private put(text: string): void {
    const space = this.breaks > 0 ? "\n".repeat(this.breaks) : this.hasBlank ? " " : "";
    // For example, two breaks, the marker "## ", the opener "[" and the text "News" give two line
    // breaks and then "## [News".
    this.pieces.push(space + this.lineMark + this.opener + text);
    this.breaks = 0;
    this.hasBlank = false;
    this.lineMark = "";
    this.opener = "";
  }

  /** A line that holds only its marker so far is not broken. */
  private breakLine(count: number): void {
    // The larger request wins instead of the sum, so a block that ends where another starts leaves
    // one blank line.
    if (!this.lineMark) this.breaks = Math.max(this.breaks, count);
  }

  private openTitle(): () => void {
    this.isTitle = true;
    return () => {
      this.isTitle = false;
    };
  }

  private openBlock(mark: string): () => void {
    this.breakLine(2);
    // Added to a waiting marker, so a heading at the start of a list item gives "- ## ".
    this.lineMark += mark;
    return () => {
      if (mark) this.lineMark = "";
      this.breakLine(2);
    };
  }

  private openInline(start: string, end: string, isPlain: boolean): () => void {
    if (isPlain) return nothing;
    this.opener += start;
    const count = this.pieces.length;
    return () => {
      if (this.pieces.length > count) this.pieces.push(end);
      else this.opener = this.opener.slice(0, -start.length);
    };
  }

  private openPreformatted(): () => void {
    const close = this.openBlock("```\n");
    this.preformatted++;
    return () => {
      this.preformatted--;
      // A marker that still waits means that no text came; then no closing fence is due, and
      // `close` drops the opening one.
      if (!this.lineMark) this.pieces.push(this.pieces.at(-1)?.endsWith("\n") ? "```" : "\n```");
      close();
    };
  }

  private openList(first: number | undefined): () => void {
    this.breakLine(this.lists.length > 0 ? 1 : 2);
    this.lists.push({ next: first });
    return () => {
      this.lists.pop();
      this.breakLine(this.lists.length > 0 ? 1 : 2);
    };
  }

  private openItem(): () => void {
    const list = this.lists.at(-1);
    const mark = list?.next === undefined ? "-" : `${list.next++}.`;
    // Cleared first, because `breakLine` does nothing while a marker waits. An item that begins
    // with a nested list thereby loses its own marker.
    this.lineMark = "";
    this.breakLine(1);
    this.lineMark = `${"  ".repeat(Math.max(0, this.lists.length - 1))}${mark} `;
    return () => {
      this.lineMark = "";
      // Replaces the two breaks that a paragraph in the item asked for, which keeps items on
      // neighbouring lines.
      this.breaks = 1;
    };
  }

  private absolute(href: string | undefined): string {
    // An empty result makes `open` write the link's text alone: for a missing or unusable address,
    // a jump within the page, or a scheme such as mailto.
    if (!href || href.startsWith("#") || !URL.canParse(href, this.address)) return "";
    const url = new URL(href, this.address);
    return /^https?:$/.test(url.protocol) ? url.href : "";
  }
}
