import { setTimeout as wait } from "node:timers/promises";
import { DevToolsError } from "../devtools-pipe.ts";

const pauseMs = 50;
const maxTries = 600;

const refusals =
  /Not attached to an active page|The page is being replaced|^Runtime\.evaluate: (?:uniqueContextId not found|Inspected target navigated)/;

/** While one document gives way to the next, the browser refuses commands such as a screenshot, a reload or a script. */
export async function retryBetweenDocuments<Result>(send: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      return await send();
    } catch (error) {
      const isBetween = error instanceof DevToolsError && refusals.test(error.message);
      if (!isBetween || tries === maxTries) throw error;
      await wait(pauseMs, undefined, { ref: false });
    }
  }
}
