import { randomUUID } from "node:crypto";
import type { DevToolsSession } from "../devtools-pipe.ts";
import { describeException } from "./page-frames.ts";

/**
 * Runs code in the page's main world exactly once: as a script if it compiles as one, otherwise as the body of
 * an async function, where "return" and "await" work. Returns the value as JSON.
 */
export async function evaluateCode(
  session: DevToolsSession,
  code: string,
  maxLength: number,
): Promise<string | undefined> {
  const compiled = await session.send("Runtime.compileScript", {
    expression: code,
    sourceURL: "",
    persistScript: false,
  });
  // The block keeps declarations out of the global scope, so that the same code can be run again.
  const expression = compiled.exceptionDetails ? `(async () => {${code}\n})()` : `{${code}\n}`;
  const objectGroup = randomUUID();
  try {
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
      expression,
      objectGroup,
      awaitPromise: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(describeException(exceptionDetails).slice(0, maxLength));
    if (result.type === "undefined") return undefined;
    if (result.objectId === undefined || result.type === "symbol") {
      return (result.unserializableValue ?? JSON.stringify(result.value) ?? result.description).slice(
        0,
        maxLength,
      );
    }
    const written = await session.send("Runtime.callFunctionOn", {
      objectId: result.objectId,
      functionDeclaration: `function () { return JSON.stringify(this, null, 2)?.slice(0, ${maxLength}); }`,
      objectGroup,
    });
    // A function or a cyclic object has no JSON form.
    const json: unknown = written.exceptionDetails ? undefined : written.result.value;
    return (typeof json === "string" ? json : (result.description ?? "")).slice(0, maxLength);
  } finally {
    session.post("Runtime.releaseObjectGroup", { objectGroup });
  }
}
