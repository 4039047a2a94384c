/*
 * Turns a review finding into text: a severity label, a location and a complete prompt that reuses
 * both. A `line` of null means that the finding concerns the whole file, so the location is
 * `src/a.ts` instead of `src/a.ts:12`.
 */
import type { ReviewFinding } from "../../../shared/projects/code-review.ts";
import { translate } from "../../../shared/texts/translate.ts";

export const severityLabel = (severity: ReviewFinding["severity"]): string =>
  translate(`core.codeReview.severity.${severity}`);

export const findingLocation = ({ file, line }: ReviewFinding): string =>
  line === null ? file : `${file}:${line}`;

/** The message that asks an agent to fix one finding. */
export function reviewFindingFixPrompt(finding: ReviewFinding): string {
  // The parts are joined with newlines, and the empty string among them leaves a blank line before
  // the closing instruction.
  const { file, line, severity, title, body } = finding;
  return [
    translate("core.codeReview.fixPrompt.intro", { severity: severityLabel(severity) }),
    line === null
      ? translate("core.codeReview.fixPrompt.locationFile", { file })
      : translate("core.codeReview.fixPrompt.locationWithLine", { file, line }),
    translate("core.codeReview.fixPrompt.titleLine", { title }),
    translate("core.codeReview.fixPrompt.bodyLine", { body }),
    "",
    translate("core.codeReview.fixPrompt.outro", { loc: findingLocation(finding) }),
  ].join("\n");
}
