import type { ReactNode } from "react";
import { Button, type ButtonProps } from "../../base/controls/button.tsx";
import { PlusIcon } from "../../base/controls/icons.tsx";
import { Notice, type NoticeProps } from "../../base/controls/notice.tsx";
import styles from "./list-page.module.css";

/** Spaces the blocks of a page evenly: toolbar, form, list, notices. */
export function Stack({ children }: { readonly children: ReactNode }) {
  return <div className={styles.stack}>{children}</div>;
}

export interface ToolbarProps {
  readonly title?: ReactNode;
  /** Fine print before the buttons. */
  readonly intro?: ReactNode;
  readonly children?: ReactNode;
}

/** The line above a list or a block: text at the start, buttons at the end. */
export function Toolbar({ title, intro, children }: ToolbarProps) {
  return (
    <div className={styles.toolbar}>
      {(title || intro) && (
        <div className={styles.words}>
          {title && <strong>{title}</strong>}
          {intro && <FinePrint>{intro}</FinePrint>}
        </div>
      )}
      {children && <ButtonRow>{children}</ButtonRow>}
    </div>
  );
}

export function ButtonRow({ children }: { readonly children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}

export const AddButton = (props: ButtonProps) => (
  <Button look="primary" isSmall icon={<PlusIcon size={13} />} {...props} />
);

export function FinePrint({ children }: { readonly children: ReactNode }) {
  return <p className={styles.finePrint}>{children}</p>;
}

/** Takes the place of a list that has no items. */
export function EmptyState({ children }: { readonly children: ReactNode }) {
  return <div className={styles.empty}>{children}</div>;
}

export interface Result {
  readonly tone: NoticeProps["tone"];
  readonly text: string;
}

/** How the last action went; renders nothing without a text. */
export function ResultLine({ result }: { readonly result: Result | undefined }) {
  return result?.text ? <Notice tone={result.tone}>{result.text}</Notice> : null;
}
