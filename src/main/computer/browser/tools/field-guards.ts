import { captchaToolError, coveredError, sensitiveFieldError, unreadableFrameError } from "../model-texts.ts";
import type { FocusedFieldInfo, PageElementInfo } from "../page-scripts/find-element.ts";
import { type FieldNames, sensitiveFieldKind } from "../sensitive-fields.ts";

/** What agents must leave to the person. Each check throws the text that the model reads. */

export function assertUsable(element: PageElementInfo, purpose: "click" | "fill"): void {
  if (element.captcha) throw new Error(captchaToolError);
  if (purpose === "fill") assertNotSensitive(element);
  if (element.disabled) throw new Error(`${element.description} devre dışı; şu an kullanılamaz.`);
}

export function assertOnTop({ description, coveredBy }: PageElementInfo): void {
  if (coveredBy !== undefined) throw new Error(coveredError(description, coveredBy));
}

/** Keys that only leave a field may be pressed in any but a captcha. */
export function assertFocusTakesKeys(focus: FocusedFieldInfo, isLeaving = false): void {
  if (focus.captcha) throw new Error(captchaToolError);
  if (isLeaving) return;
  if (focus.kind === "field") assertNotSensitive(focus);
  if (focus.kind === "unreadable-frame") throw new Error(unreadableFrameError);
}

function assertNotSensitive(field: FieldNames): void {
  const kind = sensitiveFieldKind(field);
  if (kind !== undefined) throw new Error(sensitiveFieldError(kind));
}
