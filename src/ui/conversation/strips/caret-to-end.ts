import type { FocusEvent } from "react";

/** A text that is opened for editing is mostly added to. */
export const caretToEnd = ({ currentTarget }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>): void =>
  currentTarget.setSelectionRange(currentTarget.value.length, currentTarget.value.length);
