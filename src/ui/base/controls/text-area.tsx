/*
 * Wraps a plain textarea in the shared field styles and passes all other attributes on.
 */
import type { Ref, TextareaHTMLAttributes } from "react";
import { joinClasses } from "../join-classes.ts";
import styles from "./text-field.module.css";

export interface TextAreaProps extends TextareaHTMLAttributes<HTMLTextAreaElement> {
  /** Drawn in the code face, for commands and patterns. */
  readonly isCode?: boolean | undefined;
  readonly ref?: Ref<HTMLTextAreaElement>;
}

export function TextArea({ isCode, className, ...rest }: TextAreaProps) {
  // `className` is taken out of `rest`, so spreading `rest` last cannot replace the joined
  // classes.
  return (
    <textarea
      className={joinClasses(styles.field, styles.area, isCode && styles.code, className)}
      {...rest}
    />
  );
}
