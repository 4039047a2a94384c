/*
 * Wraps a plain input in the shared field styles, as a text input unless `type` says otherwise.
 */
import type { InputHTMLAttributes, Ref } from "react";
import { joinClasses } from "../join-classes.ts";
import styles from "./text-field.module.css";

export interface TextFieldProps extends InputHTMLAttributes<HTMLInputElement> {
  /** Drawn in the code face, for paths, commands and patterns. */
  readonly isCode?: boolean;
  readonly ref?: Ref<HTMLInputElement>;
}

export function TextField({ isCode, className, type = "text", ...rest }: TextFieldProps) {
  // `rest` no longer holds `type` or `className`, so spreading it last overrides neither.
  return (
    <input type={type} className={joinClasses(styles.field, isCode && styles.code, className)} {...rest} />
  );
}
