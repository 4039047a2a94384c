/*
 * Draws a link as a control that hands its address to openNamed of the surrounding
 * OpenTargetContext, which decides how it is opened. Its children are drawn with InsideLink set,
 * so a link among them returns just its content.
 */
import { createContext, type ReactNode, useContext } from "react";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { Link } from "../../base/controls/link.tsx";
import styles from "./markdown-view.module.css";
import { isWebAddress, OpenTargetContext, openTitle } from "./open-target.ts";

/** A link holds no other link, whatever stands in its text. */
export const InsideLink = createContext(false);

export interface MarkdownLinkProps {
  readonly href?: string | undefined;
  readonly children?: ReactNode;
}

/**
 * An empty href, which linkUrlPolicy gives for a refused address, leaves the link's text without a
 * control.
 */
export function MarkdownLink({ href, children }: MarkdownLinkProps) {
  const { openNamed } = useContext(OpenTargetContext);
  const isInside = useContext(InsideLink);
  // A footnote's mark points into the answer itself.
  if (!href || isInside || href.startsWith("#")) return children;
  return (
    <Link
      title={openTitle(href)}
      className={isWebAddress(href) ? styles.link : styles.localLink}
      onOpen={() => openNamed(href)}
    >
      <InsideLink value>{children}</InsideLink>
      {!isWebAddress(href) && <ExternalLinkIcon size={11} />}
    </Link>
  );
}
