import type { ToolOutput } from "../../../agent/tool.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Longer output is truncated. */
export const shownLength = 4_000;

/** What a person sees of a tool's result. */
export function toolOutputText(output: ToolOutput = ""): string {
  const text =
    typeof output === "string"
      ? output
      : output
          .map((block) =>
            block.type === "text" ? block.text : translate("core.engine.screenshotSentToModel"),
          )
          .join("\n");
  return text.length > shownLength ? `${text.slice(0, shownLength)}\n…` : text;
}
