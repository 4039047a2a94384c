import type { Element } from "hast";
import { createContext, memo, type ReactNode, useContext } from "react";
import Markdown, { type Components, type Options } from "react-markdown";
import remarkGfm from "remark-gfm";
import { translate } from "../../../shared/texts/translate.ts";
import { UndoMovesControl } from "../tools/undo-moves-control.tsx";
import { CodeBlock } from "./code-block.tsx";
import { CodeText } from "./code-text.tsx";
import { isTooIntricate } from "./is-too-intricate.ts";
import { KeepSelection } from "./keep-selection.tsx";
import { isInlinedPicture, linkUrlPolicy } from "./link-url-policy.ts";
import { MarkdownLink } from "./markdown-link.tsx";
import { MarkdownPicture } from "./markdown-picture.tsx";
import styles from "./markdown-view.module.css";
import { splitMarkdown } from "./split-markdown.ts";
import { addDirections, hasRightToLeft } from "./text-direction.ts";

/** The output of the file moves whose undo chip belongs to the message around it. */
export const UndoOutputContext = createContext<string | undefined>(undefined);

/** An answer or a plan of an agent. Raw markup in it stays text. */
export const MarkdownView = memo(function MarkdownView({ text }: { readonly text: string }) {
  return (
    <div className={styles.markdown} dir="ltr">
      <KeepSelection>
        {splitMarkdown(text).map((block, index) =>
          block.kind === "code" ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
            <CodeBlock key={index} text={block.text} language={block.language} />
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
            <TextBlock key={index} text={block.text} />
          ),
        )}
      </KeepSelection>
    </div>
  );
});

const plugins: Options["remarkPlugins"] = [remarkGfm];

/** The marks are no links, so the notes need neither a heading nor a way back. */
const footnotes: Options["remarkRehypeOptions"] = {
  footnoteLabel: " ",
  footnoteLabelTagName: "span",
  footnoteBackContent: () => [],
};

const transformUrl: Options["urlTransform"] = (address, attribute) =>
  attribute === "src" && isInlinedPicture(address) ? address : linkUrlPolicy(address);

const directions: Options["rehypePlugins"] = [addDirections];

const TextBlock = memo(function TextBlock({ text }: { readonly text: string }) {
  if (isTooIntricate(text)) return <p className={styles.asWritten}>{text}</p>;
  return (
    <Markdown
      remarkPlugins={plugins}
      rehypePlugins={hasRightToLeft(text) ? directions : undefined}
      remarkRehypeOptions={footnotes}
      urlTransform={transformUrl}
      components={components}
    >
      {text}
    </Markdown>
  );
});

const components: Components = {
  a: ({ href, children }) => <MarkdownLink href={href}>{children}</MarkdownLink>,
  img: ({ src, alt }) => <MarkdownPicture src={typeof src === "string" ? src : undefined} alt={alt} />,
  code: ({ node, children }) => {
    const text = node && textOf(node);
    return text === undefined ? <code>{children}</code> : <CodeText text={text} />;
  },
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
  table: ({ children, dir }) => (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table is scrolled with the keyboard too
    <div className={styles.table} tabIndex={0} dir={dir}>
      <table>{children}</table>
    </div>
  ),
};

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

const textOf = ({ children }: Element): string | undefined =>
  children.every((child) => child.type === "text")
    ? children.map((child) => child.value).join("")
    : undefined;

function languageOf(code: Element | undefined): string {
  const names = code?.properties.className;
  const name = (Array.isArray(names) ? names : []).find((each) => String(each).startsWith("language-"));
  return /^language-([\w+-]*)/.exec(String(name ?? ""))?.[1] ?? "";
}
