import { setMaxListeners } from "node:events";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Model } from "../../../shared/account/models.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId, LocalAgentProbe } from "../../../shared/system/local-agents.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { AgentPrograms, type AgentProgramsOptions } from "./discovery/agent-programs.ts";
import { AgentStatuses } from "./discovery/agent-statuses.ts";
import { checkAgent } from "./discovery/check-agent.ts";
import { ProgramSearch, type ProgramSearchOptions } from "./discovery/program-search.ts";
import { LocalAgentJobs } from "./jobs/local-agent-jobs.ts";

export interface LocalAgentsOptions
  extends Pick<AgentProgramsOptions, "adaptersFolder" | "hostScript" | "codexRelease">,
    Omit<ProgramSearchOptions, "signal"> {
  readonly settings: SettingsStore;
  readonly emit: Broadcast;
  readonly home: string;
}

export type LocalAgents = ReturnType<typeof createLocalAgents>;

/** How long a list of models waits for a check of the agents. */
const modelsPatienceMs = 100;

/** Claude Code, Codex and Gemini CLI on this computer. Nothing is searched or started before its first use. */
export function createLocalAgents(options: LocalAgentsOptions) {
  const { settings, emit, home } = options;
  const ending = new AbortController();
  const { signal } = ending;
  setMaxListeners(0, signal);
  const programs = new AgentPrograms({
    ...options,
    search: new ProgramSearch({ ...options, signal }),
    codexFolder: join(settings.userDataDir(), "agents", "codex"),
    keyOf: (agent) => settings.localAgentKey(agent),
  });
  const statuses = new AgentStatuses({
    check: (agent, isFresh) => checkAgent(programs, agent, isFresh),
    hasKey: (agent) => programs.keyOf(agent) !== null,
    onModelsChange: () => emit({ type: "command", name: "models-changed" }),
  });
  const jobs = new LocalAgentJobs({
    programs,
    statuses,
    home,
    emit: (job) => emit({ type: "local-agent-job", job }),
  });

  return {
    programs,
    statuses,
    jobs,

    /**
     * A check can take many seconds, which the gateway's models must not wait for: windows are told when it has
     * found something. Only a person whose work depends on the result waits for it.
     */
    async models(): Promise<readonly Model[]> {
      const isNeeded = !settings.hasKey() || isLocalAgent(settings.prefs().defaultModel ?? "");
      const checking = statuses.check();
      await (isNeeded ? checking : Promise.race([checking, wait(modelsPatienceMs)]));
      return statuses.models();
    },

    async probe(agent: LocalAgentId): Promise<LocalAgentProbe> {
      const { probeAgent } = await import("./protocol/probe-agent.ts");
      return probeAgent(programs, agent, signal);
    },

    async dispose(): Promise<void> {
      ending.abort();
      await jobs.dispose();
    },
  };
}
