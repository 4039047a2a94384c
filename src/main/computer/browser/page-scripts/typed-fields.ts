import { callAsText } from "../../../../shared/call-as-text.ts";
import type { PageHelpers } from "./page-helpers.ts";

/** The times at which something was typed into each field of a document. It lives in the isolated world. */
export type TypingRecord = Map<Element, number[]>;

/** Runs first in every frame. */
export const typingRecorder = `${callAsText(recordTyping)};`;

// The functions of this file run in the page as text: they may use nothing from outside but their arguments.

function recordTyping(): void {
  const typingRecord: TypingRecord = new Map();
  Object.assign(globalThis, { typingRecord });
  window.addEventListener(
    "input",
    (event) => {
      const [field] = event.composedPath();
      // Check boxes and sliders send a plain Event.
      if (!(event instanceof InputEvent && field instanceof Element)) return;
      const times = typingRecord.get(field);
      if (times) times.push(Date.now());
      else typingRecord.set(field, [Date.now()]);
    },
    true,
  );
}

/** Draws the fields with secrets as dots, for the moment of a screenshot. Resolves when they are on the screen. */
export function maskSecrets(page: PageHelpers, isMasked: boolean): Promise<void> | undefined {
  const shared = globalThis as { maskedFields?: Map<HTMLElement, string> };
  const property = "-webkit-text-security";
  for (const [field, former] of shared.maskedFields ?? []) field.style.setProperty(property, former);
  shared.maskedFields = new Map();
  for (const field of isMasked ? page.secretFields() : []) {
    shared.maskedFields.set(field, field.style.getPropertyValue(property));
    field.style.setProperty(property, "disc", "important");
  }
  if (shared.maskedFields.size === 0) return undefined;
  // A frame from another site is drawn apart from its page, and a screenshot does not wait for it.
  return new Promise((resolve) => {
    let drawn = 0;
    const onFrame = () => (++drawn > 3 ? resolve() : requestAnimationFrame(onFrame));
    onFrame();
    // A frame that is scrolled out of sight draws nothing.
    setTimeout(resolve, 1_000);
  });
}

export function readSecrets(page: PageHelpers): string[] {
  return page
    .secretFields()
    .map((field) => ("value" in field ? String(field.value) : page.renderedText(field)).trim());
}
