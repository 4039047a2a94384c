import { useEffect, useRef, useState } from "react";
import { prefersReducedMotion } from "../reduced-motion.ts";

const longestFrameMs = 64;
const slowestRate = 0.05;

/** How much of a text is shown one frame later: the more is hidden, the faster it comes. */
export function nextShownLength(text: string, shown: number, elapsedMs: number): number {
  const hidden = text.length - shown;
  if (hidden <= 0) return text.length;
  const rate = Math.max(slowestRate, hidden / 500);
  const next = shown + Math.max(1, Math.round(rate * Math.min(elapsedMs, longestFrameMs)));
  // Half a character would flash up as a question mark.
  const splitsCharacter = /[\uD800-\uDBFF]/.test(text.charAt(next - 1));
  return Math.min(text.length, splitsCharacter ? next + 1 : next);
}

/** Lets a text that streams in appear evenly, whatever the pieces were that it came in. */
export function useRevealedText(text: string, isStreaming: boolean) {
  const [shown, setShown] = useState(() => (isStreaming ? nextShownLength(text, 0, 0) : text.length));
  const [hasStreamed, setHasStreamed] = useState(isStreaming);
  if (isStreaming && !hasStreamed) setHasStreamed(true);
  const latest = useRef(text);
  useEffect(() => {
    latest.current = text;
  }, [text]);

  const isRevealing = hasStreamed && !prefersReducedMotion() && (isStreaming || shown < text.length);
  useEffect(() => {
    if (!isRevealing) return undefined;
    let last = performance.now();
    let frame = requestAnimationFrame(function reveal(now) {
      const elapsed = now - last;
      last = now;
      setShown((before) => nextShownLength(latest.current, before, elapsed));
      frame = requestAnimationFrame(reveal);
    });
    return () => cancelAnimationFrame(frame);
  }, [isRevealing]);
  return { shownText: isRevealing ? text.slice(0, shown) : text, isRevealing };
}
