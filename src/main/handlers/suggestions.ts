import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";
import type { KnownFolders } from "./support/known-folders.ts";

export const suggestionHandlers = (
  engine: Pick<Engine, "reviewChanges" | "suggestCommitMessage">,
  { requireKnownRoot }: Pick<KnownFolders, "requireKnownRoot">,
): Handlers<"suggestions"> => ({
  reviewRunAgent: async ({ root, threadId }) => engine.reviewChanges(await requireKnownRoot(root), threadId),
  gitSuggestMessage: async ({ root, threadId }) =>
    engine.suggestCommitMessage(await requireKnownRoot(root), threadId),
});
