import { type MessagePart, parseMessage } from "../../src/shared/texts/format-message.ts";

export type ArgumentKind = "text" | "count";

/** The arguments that a text takes, those of its branches included. A plural choice needs a number. */
export function messageArguments(text: string): ReadonlyMap<string, ArgumentKind> {
  const found = new Map<string, ArgumentKind>();
  const collect = (parts: readonly MessagePart[]) => {
    for (const part of parts) {
      if (typeof part === "string" || part.kind === "count") continue;
      const isCount = part.kind === "plural" || part.kind === "number";
      if (isCount || !found.has(part.name)) found.set(part.name, isCount ? "count" : "text");
      if ("branches" in part) for (const branch of part.branches.values()) collect(branch);
    }
  };
  collect(parseMessage(text));
  return found;
}
