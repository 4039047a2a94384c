/*
 * Lets a person add, reword, reorder, delete and reset prompts in a dialog, working on rows held
 * in local state. The texts to save, the duplicates and the changed flag are worked out again from
 * those rows on each render, so they need no syncing. Nothing leaves the dialog until save passes
 * the list to onSave; true closes it, and false keeps it open with the edits and an error. Adding,
 * moving and deleting render synchronously first, because the focus is then placed according to
 * the updated page.
 */
import { useRef, useState } from "react";
import { flushSync } from "react-dom";
import { Button, IconButton } from "../../../base/controls/button.tsx";
import {
  ArrowDownIcon,
  ArrowUpIcon,
  CloseIcon,
  PlusIcon,
  TrashIcon,
  UndoIcon,
} from "../../../base/controls/icons.tsx";
import { Modal } from "../../../base/controls/modal.tsx";
import { TextField } from "../../../base/controls/text-field.tsx";
import { defaultQuickPrompts } from "../../../base/format/default-quick-prompts.ts";
import { useLocale } from "../../../base/state/locale.tsx";
import { findDuplicates, maxQuickPromptChars, maxQuickPrompts, promptsToSave } from "./quick-prompts.ts";
import styles from "./quick-prompts-manager.module.css";

export interface QuickPromptsManagerProps {
  /**
   * Fills the rows on the first render only. A later value does not replace the edits, but
   * isChanged does compare against it.
   */
  readonly initial: readonly string[];
  /** Returns whether the list was stored unchanged. */
  onSave(prompts: readonly string[]): Promise<boolean>;
  onClose(): void;
}

/**
 * The id ties a field to its prompt while the text or position changes. As a React key, the text
 * would rebuild the field at each keystroke, and the index would stay behind when a row moves.
 */
interface Row {
  readonly id: number;
  readonly text: string;
}

/** Edits a copy of the list, which is stored only when the person saves it. */
export function QuickPromptsManager({ initial, onSave, onClose }: QuickPromptsManagerProps) {
  const { t } = useLocale();
  const [rows, setRows] = useState<readonly Row[]>(() => initial.map((text, id) => ({ id, text })));
  // The first rows take their index as id, so three prompts use 0 to 2 and the next row gets 3.
  // The counter never goes back, not even on a reset, so no id is used twice.
  const nextId = useRef(initial.length);
  const [typed, setTyped] = useState("");
  const [state, setState] = useState<"idle" | "saving" | "error">("idle");
  const newField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLOListElement>(null);

  const texts = rows.map(({ text }) => text);
  // Checked on the trimmed texts without blanks, so "a" and " a " clash while two empty rows do
  // not.
  const duplicates = findDuplicates(promptsToSave(texts));
  // Counts rows, not usable prompts: a blank row takes up a place until it is deleted.
  const isFull = rows.length >= maxQuickPrompts;
  const isSaving = state === "saving";
  // Compares what would be saved, so a space added at the end of a row or a new blank row is no
  // change. Text still waiting in the new field is one.
  const isChanged = JSON.stringify(promptsToSave(texts)) !== JSON.stringify(initial) || typed.trim() !== "";

  const newRow = (text: string): Row => ({ id: nextId.current++, text });
  const add = () => {
    const text = typed.trim();
    if (!text || isFull) return;
    // The new row and the field's disabled state must be in the page before the next lines read
    // them. With a limit of 20, adding to 19 rows disables the field, and the focus goes to the
    // row just added.
    flushSync(() => {
      setRows([...rows, newRow(text)]);
      setTyped("");
    });
    // After the last prompt that fits, the field is switched off.
    if (newField.current?.disabled) list.current?.querySelector<HTMLElement>("li:last-child input")?.focus();
    else newField.current?.focus();
  };
  const change = (id: number, text: string) =>
    setRows(rows.map((row) => (row.id === id ? { id, text } : row)));
  const move = (index: number, step: 1 | -1, button: HTMLButtonElement) => {
    const row = rows[index];
    // Takes the row out, then puts it back one place on. For a, b, c with index 0 and step 1, the
    // list becomes b, c and then b, a, c.
    if (row) flushSync(() => setRows(rows.toSpliced(index, 1).toSpliced(index + step, 0, row)));
    // At the end of the list only the way back is left.
    const opposite = step < 0 ? button.nextElementSibling : button.previousElementSibling;
    // The row keeps its key, so this button has moved along with it. It is disabled once the row
    // reaches an end, and a disabled button cannot hold the focus.
    if (button.disabled && opposite instanceof HTMLElement) opposite.focus();
    else button.focus();
  };
  const save = async () => {
    if (duplicates.size > 0 || isSaving) return;
    setState("saving");
    // Text typed but not yet added is saved too, as long as the rows leave room for it.
    if (await onSave(promptsToSave(texts, typed))) onClose();
    else setState("error");
  };

  return (
    <Modal
      title={t("wb.quickPrompts.title")}
      className={styles.dialog}
      onCancel={isSaving ? undefined : onClose}
    >
      <IconButton
        className={styles.close}
        label={t("wb.common.close")}
        hint={t("wb.common.closeEsc")}
        disabled={isSaving}
        onClick={onClose}
      >
        <CloseIcon size={14} />
      </IconButton>
      <p className={styles.description}>{t("wb.quickPrompts.description")}</p>
      <ol ref={list} className={styles.rows}>
        {rows.map(({ id, text }, index) => (
          <li key={id}>
            <span className={styles.number}>{index + 1}</span>
            <TextField
              value={text}
              maxLength={maxQuickPromptChars}
              aria-label={t("wb.quickPrompts.itemLabel", { index: index + 1 })}
              aria-invalid={duplicates.has(text.trim())}
              onChange={(event) => change(id, event.currentTarget.value)}
            />
            <IconButton
              label={t("wb.quickPrompts.moveUp")}
              disabled={index === 0}
              onClick={({ currentTarget }) => move(index, -1, currentTarget)}
            >
              <ArrowUpIcon size={14} />
            </IconButton>
            <IconButton
              label={t("wb.quickPrompts.moveDown")}
              disabled={index === rows.length - 1}
              onClick={({ currentTarget }) => move(index, 1, currentTarget)}
            >
              <ArrowDownIcon size={14} />
            </IconButton>
            <IconButton
              label={t("wb.common.delete")}
              onClick={() => {
                // The field may have been switched off until now.
                flushSync(() => setRows(rows.filter((row) => row.id !== id)));
                // The clicked button has gone with its row, so the focus needs another place.
                newField.current?.focus();
              }}
            >
              <TrashIcon size={14} />
            </IconButton>
          </li>
        ))}
        {rows.length === 0 && <li className={styles.empty}>{t("wb.quickPrompts.empty")}</li>}
      </ol>
      <form
        className={styles.adding}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page. Handling submit
          // rather than a click lets Enter in the field add a prompt too.
          event.preventDefault();
          add();
        }}
      >
        <TextField
          ref={newField}
          data-autofocus=""
          value={typed}
          maxLength={maxQuickPromptChars}
          disabled={isFull}
          aria-label={t("wb.quickPrompts.newLabel")}
          placeholder={
            isFull
              ? t("wb.quickPrompts.maxReached", { max: maxQuickPrompts })
              : t("wb.quickPrompts.newPlaceholder")
          }
          onChange={(event) => setTyped(event.currentTarget.value)}
        />
        <Button type="submit" icon={<PlusIcon size={13} />} disabled={!typed.trim() || isFull}>
          {t("wb.common.add")}
        </Button>
      </form>
      {duplicates.size > 0 && (
        <p role="alert" className={styles.error}>
          {t("wb.quickPrompts.duplicateError")}
        </p>
      )}
      {state === "error" && (
        <p role="alert" className={styles.error}>
          {t("wb.quickPrompts.saveError")}
        </p>
      )}
      <div className={styles.actions}>
        <Button
          look="link"
          className={styles.reset}
          icon={<UndoIcon size={13} />}
          title={t("wb.quickPrompts.resetTooltip")}
          onClick={() => setRows(defaultQuickPrompts().map(newRow))}
        >
          {t("wb.quickPrompts.resetDefaults")}
        </Button>
        <Button disabled={isSaving} onClick={onClose}>
          {t("wb.common.cancel")}
        </Button>
        <Button
          look="primary"
          isBusy={isSaving}
          disabled={duplicates.size > 0 || isSaving || !isChanged}
          onClick={save}
        >
          {t(isSaving ? "wb.common.saving" : "wb.common.save")}
        </Button>
      </div>
    </Modal>
  );
}
