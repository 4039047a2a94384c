import { useEffect, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon, UndoIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./undo-moves-control.module.css";

interface UndoMovesState {
  readonly kind: "idle" | "pending" | "done" | "error";
  readonly text?: string;
}

export interface UndoMovesControlProps {
  /** What the tool that moved the files answered; its last line names the record of the moves. */
  readonly output: string;
  /** Below the tool's card, or inline beside the answer that reports the moves. */
  readonly form?: "bar" | "chip";
}

/** A remounted control starts from the last known state of the same moves. */
const knownStates = new Map<string, UndoMovesState>();

export function UndoMovesControl({ output, form = "bar" }: UndoMovesControlProps) {
  const id = /undo id: ([\w-]+)/.exec(output)?.[1];
  return id === undefined ? null : <UndoMoves key={id} id={id} form={form} />;
}

function UndoMoves({ id, form }: { readonly id: string; readonly form: "bar" | "chip" }) {
  const { t } = useLocale();
  const [state, setState] = useUndoMoves(id);
  const isPending = state.kind === "pending";
  const isDone = state.kind === "done";

  const undo = async () => {
    setState({ kind: "pending" });
    setState(await undoMoves(id));
  };
  const status = state.text && (
    <span
      role={state.kind === "error" ? "alert" : "status"}
      className={joinClasses(styles.status, state.kind === "error" && styles.error)}
    >
      {state.text}
    </span>
  );

  if (form === "bar") {
    return (
      <div className={styles.bar}>
        <Button
          isSmall
          isBusy={isPending}
          icon={<UndoIcon size={13} />}
          aria-label={t("panel.thread.undoMoves.button")}
          disabled={isPending || isDone}
          onClick={undo}
        >
          {t(isPending ? "panel.thread.undoMoves.pending" : "panel.thread.undoMoves.button")}
        </Button>
        {status}
      </div>
    );
  }
  const label = isPending ? "pending" : isDone ? "chipDone" : "chip";
  const ChipIcon = isDone ? CheckIcon : UndoIcon;
  return (
    <>
      <button
        type="button"
        className={styles.chip}
        title={state.text ?? t("panel.thread.undoMoves.chipTitle")}
        disabled={isPending || isDone}
        onClick={undo}
      >
        {isPending ? <Spinner size={11} /> : <ChipIcon size={12} />}
        {t(`panel.thread.undoMoves.${label}`)}
      </button>
      {status}
    </>
  );
}

function useUndoMoves(id: string) {
  const [state, setState] = useState<UndoMovesState>(() => knownStates.get(id) ?? { kind: "idle" });
  const change = (next: UndoMovesState) => {
    knownStates.set(id, next);
    setState(next);
  };
  useEffect(() => {
    if (knownStates.has(id)) return undefined;
    let isShown = true;
    const check = async () => {
      const status = await window.orvane.undoStatus(id);
      // A click may have come first.
      if (!isShown || !status?.undone || knownStates.has(id)) return;
      knownStates.set(id, { kind: "done" });
      setState({ kind: "done" });
    };
    // If the check fails, undo stays available and reports what is wrong.
    check().catch(() => undefined);
    return () => {
      isShown = false;
    };
  }, [id]);
  return [state, change] as const;
}

async function undoMoves(id: string): Promise<UndoMovesState> {
  const answer = await window.orvane.undoMoves(id).catch((error: unknown) => ({
    ok: false as const,
    error: errorMessage(error),
  }));
  if (!answer.ok) {
    const isDoneBefore = answer.error === "already undone";
    const text = isDoneBefore
      ? translate("panel.thread.undoMoves.already")
      : translate("panel.thread.undoMoves.failed", { reason: answer.error });
    return { kind: "error", text };
  }
  const { restored: count, problems } = answer;
  const text =
    problems.length > 0
      ? translate("panel.thread.undoMoves.partly", { count, problems: problems.length })
      : translate("panel.thread.undoMoves.done", { count });
  return { kind: "done", text };
}
