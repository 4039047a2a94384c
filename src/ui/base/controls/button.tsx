import type { ButtonHTMLAttributes, ReactNode, Ref } from "react";
import { joinClasses } from "../join-classes.ts";
import styles from "./button.module.css";
import { Spinner } from "./spinner.tsx";

type ButtonAttributes = ButtonHTMLAttributes<HTMLButtonElement>;

export interface ButtonProps extends ButtonAttributes {
  /** "tinted" is a destructive action among others, "add" an invitation to add one more. */
  readonly look?: "plain" | "primary" | "danger" | "tinted" | "quiet" | "link" | "add";
  readonly isSmall?: boolean;
  /** Shows a spinner in the icon's place; the caller disables the button where that fits. */
  readonly isBusy?: boolean;
  readonly icon?: ReactNode;
  /**
   * The second half of a double click does nothing: it was meant for what lay there before. Always so for
   * "danger".
   */
  readonly ignoresDoubleClick?: boolean;
  readonly ref?: Ref<HTMLButtonElement>;
}

export function Button({
  look = "plain",
  isSmall,
  isBusy,
  icon,
  ignoresDoubleClick = look === "danger",
  className,
  children,
  type = "button",
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      type={type}
      className={joinClasses(
        styles.button,
        look !== "plain" && styles[look],
        isSmall && styles.small,
        className,
      )}
      onClick={ignoresDoubleClick ? (event) => event.detail > 1 || onClick?.(event) : onClick}
      {...rest}
    >
      {isBusy ? <Spinner size={12} /> : icon}
      {children}
    </button>
  );
}

export interface IconButtonProps extends Omit<ButtonAttributes, "aria-label" | "title"> {
  /** Names the button for a screen reader and, unless `hint` says more, when the pointer rests on it. */
  readonly label: string;
  readonly hint?: string;
  readonly isSmall?: boolean;
  readonly ref?: Ref<HTMLButtonElement>;
}

export function IconButton({ label, hint, isSmall, className, type = "button", ...rest }: IconButtonProps) {
  return (
    <button
      type={type}
      aria-label={label}
      title={hint ?? label}
      className={joinClasses(styles.iconButton, isSmall && styles.smallIcon, className)}
      {...rest}
    />
  );
}
