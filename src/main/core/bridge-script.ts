import type { OperationRow } from "../../bridge/operation.ts";
import { operationGroups } from "../../bridge/operations.ts";
import type { BridgeFunction } from "../../bridge/orvane.ts";

/** The script that gives pages their `orvane`: the list of its functions, then the bundle that creates them. */
export function bridgeScript(bundle: string): string {
  const functions: readonly BridgeFunction[] = Object.values(operationGroups)
    .flatMap((rows) => Object.entries<OperationRow>(rows))
    .map(([name, { channel, answers }]) => ({ name, channel, isOneWay: answers.form === "none" }));
  return `const bridgeFunctions = ${JSON.stringify(functions)};\n${bundle}`;
}
