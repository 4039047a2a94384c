import { createContext, type MouseEvent, type ReactNode, useContext } from "react";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import styles from "./markdown-view.module.css";
import { isWebAddress, OpenTargetContext, openTitle } from "./open-target.ts";

/** A link holds no other link, whatever stands in its text. */
const InsideLink = createContext(false);

export interface MarkdownLinkProps {
  readonly href?: string | undefined;
  readonly children?: ReactNode;
}

export function MarkdownLink({ href, children }: MarkdownLinkProps) {
  const { openNamed } = useContext(OpenTargetContext);
  const isInside = useContext(InsideLink);
  if (!href || isInside) return children;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    openNamed(href);
  };
  return (
    <a
      href={href}
      title={openTitle(href)}
      className={isWebAddress(href) ? styles.link : styles.localLink}
      draggable={false}
      onClick={open}
    >
      <InsideLink value>{children}</InsideLink>
      {!isWebAddress(href) && <ExternalLinkIcon size={11} />}
    </a>
  );
}
