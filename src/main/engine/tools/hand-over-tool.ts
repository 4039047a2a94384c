import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";

/** Asks the person to do a step. The call waits for the person's answer before it gets here. */
export const handOverTool: AgentTool = defineTool({
  name: toolNames.requestUserTakeover,
  description:
    "Pause and hand control to the user for a step only a person may do: a CAPTCHA or bot check, signing in " +
    "(passwords, 2FA codes), entering payment, card, bank or ID details, accepting terms, or confirming a " +
    "purchase, payment, message or deletion. Explain in reason exactly what they should do. The call returns " +
    "when the user says they are done (or declines); then take a fresh browser_snapshot and continue. Never try " +
    "to solve or bypass a CAPTCHA yourself.",
  input: z.object({
    reason: z
      .string()
      .describe(
        "What the user should do, in their language, e.g. " +
          "\"Sağdaki tarayıcıda 'Ben robot değilim' doğrulamasını tamamlayın.\"",
      ),
    kind: z.enum(["captcha", "login", "payment", "confirm", "other"]).optional(),
  }),
  execute: async () =>
    // The person has done the step: look at the page again before going on.
    "Kullanıcı devraldığı adımı tamamladı ve kontrolü geri verdi. Devam etmeden önce browser_snapshot ile " +
    "sayfanın güncel durumuna bak.",
});
