import { isLocalAgent, localAgentOf } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** Refuses a local agent that is unknown, or that would have to work on a server. */
export function assertAgentCanWork(modelId: string, { remote }: Pick<ThreadSummary, "remote">): void {
  if (!isLocalAgent(modelId)) return;
  if (remote) throw new Error(translate("core.ssh.errors.localAgentRemote"));
  if (!localAgentOf(modelId)) throw new Error(translate("core.localAgents.unknown"));
}
