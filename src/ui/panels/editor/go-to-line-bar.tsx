/*
 * Asks for a line to jump to and hands the answer to `onClose`. The field is uncontrolled: an
 * effect fills it for each request, and its text is read only on submit. Input that can't be
 * parsed keeps the bar open and marks the field until the next change.
 */
import { useId, useLayoutEffect, useRef, useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./editor-bar.module.css";
import type { Position } from "./editor-place.ts";
import { parseGoToLine } from "./parse-go-to-line.ts";

interface GoToLineBarProps {
  readonly request: { readonly line: number; readonly lineCount: number };
  /** Without a target when it was cancelled. */
  onClose(target?: Position): void;
}

export function GoToLineBar({ request, onClose }: GoToLineBarProps) {
  const { t } = useLocale();
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const [isInvalid, setIsInvalid] = useState(false);

  // Depends on the request's identity, so asking again while the bar is open fills in the current
  // line and selects it anew.
  useLayoutEffect(() => {
    const input = field.current;
    if (!input) return;
    const focus = () => {
      input.focus();
      input.select();
    };
    // Set before focusing, since `focus` also selects the text: typing then replaces the number
    // instead of adding to it.
    input.value = String(request.line);
    setIsInvalid(false);
    focus();
    // A menu or palette that is closing hands the focus back to the editor.
    const frame = requestAnimationFrame(() => document.activeElement !== input && focus());
    // Keeps a bar that has closed, or has a newer request, from taking the focus a frame later.
    return () => cancelAnimationFrame(frame);
  }, [request]);

  return (
    <form
      className={styles.goToLine}
      onSubmit={(event) => {
        // Without this the browser would submit the form and load a page.
        event.preventDefault();
        const target = parseGoToLine(field.current?.value ?? "", request.lineCount);
        if (target) onClose(target);
        else setIsInvalid(true);
      }}
      onKeyDown={(event) => {
        // Other keys pass through; Enter reaches the submit handler by way of the form.
        if (event.key !== "Escape") return;
        event.preventDefault();
        onClose();
      }}
    >
      <label htmlFor={id}>{t("wb.editor.goToLineRange", { max: request.lineCount })}</label>
      <TextField
        ref={field}
        id={id}
        placeholder={t("wb.editor.goToLinePlaceholder")}
        aria-invalid={isInvalid}
        autoComplete="off"
        onChange={() => setIsInvalid(false)}
      />
      <Button isSmall type="submit" look="primary">
        {t("wb.editor.goButton")}
      </Button>
      <Button isSmall look="quiet" onClick={() => onClose()}>
        {t("wb.common.cancel")}
      </Button>
    </form>
  );
}
