import type { ReactNode } from "react";
import { joinClasses } from "../join-classes.ts";
import { AlertIcon, CheckIcon, InfoIcon } from "./icons.tsx";
import styles from "./notice.module.css";

const icons = { ok: CheckIcon, info: InfoIcon, warning: AlertIcon, error: AlertIcon };

export interface NoticeProps {
  readonly tone: keyof typeof icons;
  readonly children: ReactNode;
}

/** A message beside what it is about. An error is read out at once. */
export function Notice({ tone, children }: NoticeProps) {
  const Icon = icons[tone];
  return (
    <div role={tone === "error" ? "alert" : "status"} className={joinClasses(styles.notice, styles[tone])}>
      <Icon size={14} />
      <span>{children}</span>
    </div>
  );
}
