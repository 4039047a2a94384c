import type { Gateway } from "../../tools/gateway/gateway.ts";
import type { Reply } from "../../tools/gateway/reply.ts";

/** Each of two compared models takes the step once: the quicker one is held until the other has asked too. */
export function answerBothModels(gateway: Gateway, step: Reply): void {
  const endsAfter = gateway.nextRequest().then(async () => void (await gateway.nextRequest()));
  gateway.answer({ ...step, endsAfter }, step, { text: "Done." }, { text: "Done." });
}
