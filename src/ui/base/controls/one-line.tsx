import type { ReactNode } from "react";
import { joinClasses } from "../join-classes.ts";
import styles from "./one-line.module.css";

type OneLineProps = {
  /** By default the whole text, except for a name: it mostly stands in a control with a title of its own. */
  readonly title?: string | null | undefined;
  readonly className?: string | undefined;
} & (
  | {
      /** In any language. */
      readonly kind: "name";
      readonly children: ReactNode;
    }
  | {
      /** Both read from left to right. A path is cut at its start, so that the file's name stays visible. */
      readonly kind: "code" | "path";
      readonly children: string;
    }
);

const directions = { name: "auto", code: "ltr", path: "rtl" } as const;

/** A text that is cut where its line ends, in windows of both reading directions. */
export function OneLine(props: OneLineProps) {
  const { kind, className, children } = props;
  const { title = props.kind === "name" ? null : props.children } = props;
  return (
    <span dir={directions[kind]} title={title ?? undefined} className={joinClasses(styles.line, className)}>
      {kind === "path" ? <bdi dir="ltr">{children}</bdi> : children}
    </span>
  );
}
