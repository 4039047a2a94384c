import { setTimeout as wait } from "node:timers/promises";
import { DevToolsError } from "../devtools-pipe.ts";

const pauseMs = 50;
const maxTries = 600;

/** While one document gives way to the next, the browser refuses commands such as a screenshot or a reload. */
export async function retryBetweenDocuments<Result>(send: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      return await send();
    } catch (error) {
      const isBetween =
        error instanceof DevToolsError && error.message.includes("Not attached to an active page");
      if (!isBetween || tries === maxTries) throw error;
      await wait(pauseMs, undefined, { ref: false });
    }
  }
}
