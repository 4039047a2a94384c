/*
 * Passes requests about local agents on to their statuses, their jobs and the key store. The two
 * key handlers do more than forward: they wait for the store and then notify the statuses, so a
 * write that fails sends no notice.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { isValidAgentKey } from "../../shared/system/local-agent-catalog.ts";
import type { LocalAgentKeyStore } from "../core/store/local-agent-keys.ts";
import type { LocalAgents } from "../engine/local-agents/local-agents.ts";

export const localAgentHandlers = (
  { statuses, jobs, probe }: LocalAgents,
  settings: LocalAgentKeyStore,
): Handlers<"localAgents"> => ({
  localAgentStatuses: (isForced) => statuses.check(isForced),
  localAgentProbe: probe,
  localAgentLogin: (agent) => jobs.login(agent),
  localAgentInstall: (agent) => jobs.install(agent),
  localAgentCancel: (agent) => jobs.cancel(agent),
  localAgentSendCode: (agent, code) => jobs.sendCode(agent, code),
  localAgentJobs: () => jobs.current(),
  localAgentKeys: () => settings.localAgentKeyInfo(),

  async localAgentSetKey(agent, key) {
    // An invalid key is returned as a result instead of thrown, and neither the store nor the
    // statuses hear of it.
    if (!isValidAgentKey(key)) return { ok: false, error: "invalid" };
    const persisted = await settings.setLocalAgentKey(agent, key.trim());
    statuses.keySaved();
    return { ok: true, persisted };
  },

  async localAgentRemoveKey(agent) {
    await settings.setLocalAgentKey(agent, "");
    statuses.keyRemoved();
    return true as const;
  },
});
