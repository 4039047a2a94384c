import type { OperationRow } from "../../bridge/operation.ts";
import { type GroupName, type Handlers, operationGroups } from "../../bridge/operations.ts";
import type { BridgeFunction } from "../../bridge/orvane.ts";

/** Groups of operations whose service has not been built yet. The list shrinks to nothing. */
const groupsToCome = [] as const satisfies readonly GroupName[];

type AnsweredGroup = Exclude<GroupName, (typeof groupsToCome)[number]>;

/** What the handlers stage joins: all groups but those to come. */
export type AllHandlers = { readonly [Group in AnsweredGroup]: Handlers<Group> };

/** The script that gives pages their `orvane`, with the functions that are answered. */
export function bridgeScript(bundle: string): string {
  const answeredFunctions: readonly BridgeFunction[] = Object.entries(operationGroups)
    .filter(([group]) => !groupsToCome.some((missing) => missing === group))
    .flatMap(([, rows]) => Object.entries<OperationRow>(rows))
    .map(([name, { channel, answers }]) => ({ name, channel, isOneWay: answers.form === "none" }));
  return `const answeredFunctions = ${JSON.stringify(answeredFunctions)};\n${bundle}`;
}
