/*
 * Shows code as a button when the whole text is a target, and as plain code otherwise. The target
 * is trimmed for the test and for opening, while the text is shown with its blanks.
 */
import { useContext } from "react";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { LongCode } from "./long-code.tsx";
import { InsideLink } from "./markdown-link.tsx";
import styles from "./markdown-view.module.css";
import { isTarget, OpenTargetContext, openTitle } from "./open-target.ts";

/** Code that is nothing but a path or an address opens it. */
export function CodeText({ text }: { readonly text: string }) {
  const { openNamed } = useContext(OpenTargetContext);
  const target = text.trim();
  const isInside = useContext(InsideLink);
  // Inside a link the code stays plain, since a button within a link would give one click two
  // meanings.
  if (isInside || !isTarget(target)) return <LongCode text={text} />;
  return (
    <button
      type="button"
      className={styles.codeLink}
      title={openTitle(target)}
      onClick={() => openNamed(target)}
    >
      <code>{text}</code>
      <ExternalLinkIcon size={11} />
    </button>
  );
}
