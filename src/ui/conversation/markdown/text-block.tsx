/*
 * Parses one block of an answer with react-markdown and maps the resulting elements to the app's
 * own links, pictures, code, lists and tables. Addresses pass through transformUrl before a
 * component sees them. What a block can't know by itself comes through contexts: the number at
 * which a continued list starts, the further rows of a table, and the output for an undo chip. For
 * a part of a table or for the notes, another set of components drops what belongs elsewhere.
 */
import type { Element, Root } from "hast";
import { createContext, createElement, memo, type OlHTMLAttributes, type ReactNode, useContext } from "react";
import Markdown, { type Components, type Options } from "react-markdown";
import remarkGfm from "remark-gfm";
import { translate } from "../../../shared/texts/translate.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { UndoMovesControl } from "../tools/undo-moves-control.tsx";
import { CodeBlock } from "./code-block.tsx";
import { CodeText } from "./code-text.tsx";
import { isTooIntricate } from "./is-too-intricate.ts";
import { isInlinedPicture, linkUrlPolicy } from "./link-url-policy.ts";
import { MarkdownLink } from "./markdown-link.tsx";
import { MarkdownPicture } from "./markdown-picture.tsx";
import styles from "./markdown-view.module.css";
import { addDirections, hasRightToLeft } from "./text-direction.ts";

/** The output of the file moves whose undo chip belongs to the message around it. */
export const UndoOutputContext = createContext<string | undefined>(undefined);

const plugins: Options["remarkPlugins"] = [remarkGfm];

/** The marks are no links, so the notes need neither a heading nor a way back. */
const footnotes: Options["remarkRehypeOptions"] = {
  footnoteLabel: " ",
  footnoteLabelTagName: "span",
  // The way back is still made as a link, but an empty one. Its address begins with
  // "#user-content-fnref-", which is not footnoteMark, so it reaches MarkdownLink, which returns
  // its empty content.
  footnoteBackContent: () => [],
};

/**
 * A data address is kept only as the source of a picture. As the href of a link it goes through
 * linkUrlPolicy, which empties it.
 */
const transformUrl: Options["urlTransform"] = (address, attribute) =>
  attribute === "src" && isInlinedPicture(address) ? address : linkUrlPolicy(address);

/** The paragraph before the notes holds only their marks. */
const dropMarks = () => (tree: Root) => {
  // The marks had to be parsed, since a note without a reference is not rendered and the order of
  // the marks sets the order of the notes. Only then can their paragraph go.
  tree.children = tree.children.filter((child) => child.type === "element" && child.tagName === "section");
};

export interface TextBlockProps {
  readonly text: string;
  /** Renders only the rows of a table, or only the footnotes. */
  readonly only?: "rows" | "notes";
}

/**
 * With the same text and part, memo skips the parsing, so that in a growing answer the finished
 * blocks cost nothing.
 */
export const TextBlock = memo(function TextBlock({ text, only }: TextBlockProps) {
  // Rows need no check here: cutTable cuts a table only after the whole of it has passed the same
  // one.
  if (only !== "rows" && isTooIntricate(text)) return <p className={styles.asWritten}>{text}</p>;
  return (
    <Markdown
      remarkPlugins={plugins}
      rehypePlugins={[
        ...(only === "notes" ? [dropMarks] : []),
        ...(hasRightToLeft(text) ? [addDirections] : []),
      ]}
      remarkRehypeOptions={footnotes}
      urlTransform={transformUrl}
      components={only ? partComponents[only] : components}
    >
      {text}
    </Markdown>
  );
});

const footnoteMark = "#user-content-fn-";

const components: Components = {
  a: ({ href, children }) =>
    // Each block has numbers of its own; the mark's name is the number in the whole text.
    href?.startsWith(footnoteMark) ? (
      href.slice(footnoteMark.length)
    ) : (
      <MarkdownLink href={href}>{children}</MarkdownLink>
    ),
  // A block with marks carries a stub such as "[^2]: ." for each, which would be drawn as a
  // section of notes below it. The real notes come from the "notes" components.
  section: () => null,
  // The syntax node is taken out so that it doesn't end up as an attribute of the element.
  ol: ({ node, ...list }) => <List {...list} tag="ol" />,
  ul: ({ node, ...list }) => <List {...list} tag="ul" />,
  img: ({ src, alt }) => <MarkdownPicture src={typeof src === "string" ? src : undefined} alt={alt} />,
  code: ({ node, children }) => {
    const text = node && textOf(node);
    return text === undefined ? <code>{children}</code> : <CodeText text={text} />;
  },
  // Reads the code from the syntax node, not from the children, which the code component above
  // would already have turned into inline code. The parser ends the text with a line break, which
  // would show as an empty last line.
  pre: ({ node }) => {
    const code = node?.children.find((child) => child.type === "element");
    const text = (code && textOf(code)) ?? "";
    return <CodeBlock text={text.replace(/\n$/, "")} language={languageOf(code)} />;
  },
  p: ({ node, dir, children }) => (
    <Paragraph node={node} dir={dir}>
      {children}
    </Paragraph>
  ),
  input: ({ checked = false }) => (
    <input
      type="checkbox"
      checked={checked}
      disabled
      readOnly
      aria-label={translate(checked ? "panel.thread.taskListDone" : "panel.thread.taskListOpen")}
    />
  ),
  table: ({ children, dir }) => <Table dir={dir}>{children}</Table>,
};

/**
 * Each part of a cut table repeats the header, without which it would not parse as a table. Here
 * the header is dropped and the table element left out, so that the bare rows fit into the table
 * of the first part.
 */
const partComponents: Readonly<Record<"rows" | "notes", Components>> = {
  rows: { ...components, table: ({ children }) => children, thead: () => null },
  notes: { ...components, section: ({ children }) => <section>{children}</section> },
};

type ListProps = OlHTMLAttributes<HTMLOListElement> & { readonly tag: "ol" | "ul" };

/** The number of the first item, for a block that continues the list before. */
export const ContinuedList = createContext<number | undefined>(undefined);

/**
 * Only the outermost list of a continued block takes the number. The context is cleared for what
 * is inside, or a nested list would start at 31 as well. A bulleted list gets the class but no
 * start.
 */
function List({ tag, ...list }: ListProps) {
  const start = useContext(ContinuedList);
  if (start === undefined) return createElement(tag, list);
  const className = joinClasses(list.className, styles.continued);
  return (
    <ContinuedList value={undefined}>
      {createElement(tag, { ...list, className, ...(tag === "ol" && { start }) })}
    </ContinuedList>
  );
}

/** The further rows of a long table, which are parsed apart. */
export const MoreRows = createContext<ReactNode>(null);

/**
 * The further rows go inside the table element, after its own, so that they share its columns and
 * scroll with it.
 */
function Table({ dir, children }: { readonly dir: string | undefined; readonly children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table is scrolled with the keyboard too
    <div className={styles.table} tabIndex={0} dir={dir}>
      <table>
        {children}
        {useContext(MoreRows)}
      </table>
    </div>
  );
}

function Paragraph({
  node,
  dir,
  children,
}: {
  readonly node: Element | undefined;
  readonly dir: string | undefined;
  readonly children?: ReactNode;
}) {
  const output = useContext(UndoOutputContext);
  // Blank text around a link is ignored, so a paragraph counts as a single link even with spaces
  // beside it. With other text or a second element, it gets no chip.
  const parts = node?.children.filter((child) => child.type !== "text" || child.value.trim() !== "") ?? [];
  const [only] = parts;
  if (!output || parts.length !== 1 || only?.type !== "element" || only.tagName !== "a") {
    return <p dir={dir}>{children}</p>;
  }
  return (
    <p className={styles.linkRow} dir={dir}>
      {children}
      <UndoMovesControl output={output} form="chip" />
    </p>
  );
}

/**
 * Undefined as soon as one child is not text; an element without children gives an empty string,
 * so callers must tell the two apart.
 */
const textOf = ({ children }: Element): string | undefined =>
  children.every((child) => child.type === "text")
    ? children.map((child) => child.value).join("")
    : undefined;

/**
 * Gives "ts" for the class "language-ts", and an empty string if there is no element, no list of
 * classes or no such class.
 */
function languageOf(code: Element | undefined): string {
  const names = code?.properties.className;
  const name = (Array.isArray(names) ? names : []).find((each) => String(each).startsWith("language-"));
  return /^language-([\w+-]*)/.exec(String(name ?? ""))?.[1] ?? "";
}
