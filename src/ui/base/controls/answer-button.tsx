import { useEffect, useState } from "react";
import { answerPauseMs, noteAnswer } from "../answer-pause.ts";
import { Button, type ButtonProps } from "./button.tsx";

/** Answers a question that may have appeared unexpectedly. Mount it anew for each question. */
export function AnswerButton({ onClick, ...button }: ButtonProps) {
  const [isPausing, setIsPausing] = useState(() => answerPauseMs() > 0);
  useEffect(() => {
    if (!isPausing) return undefined;
    const timer = setTimeout(() => setIsPausing(false), answerPauseMs());
    return () => clearTimeout(timer);
  }, [isPausing]);
  return (
    <Button
      // Not `disabled`, which would fade the button in.
      aria-disabled={isPausing || undefined}
      ignoresDoubleClick
      onClick={(event) => {
        if (isPausing) return;
        noteAnswer();
        onClick?.(event);
      }}
      {...button}
    />
  );
}
