import type { Model } from "../../../../shared/account/models.ts";
import { localAgentCatalog, localAgentModelId } from "../../../../shared/system/local-agent-catalog.ts";
import {
  type LocalAgentId,
  type LocalAgentStatus,
  localAgentIds,
} from "../../../../shared/system/local-agents.ts";
import type { ProgramStatus } from "./check-agent.ts";
import { applyAgentKey } from "./read-status.ts";

export interface AgentStatusesOptions {
  check(agent: LocalAgentId, isFresh: boolean): Promise<ProgramStatus>;
  hasKey(agent: LocalAgentId): boolean;
  /** Other agents can be chosen now. */
  onModelsChange(): void;
}

const cacheMs = 30_000;

/**
 * Caches what the agents' programs say. Stored keys are applied only when the cache is read, so a check that
 * began before a key was saved can't hide that key.
 */
export class AgentStatuses {
  private readonly options: AgentStatusesOptions;
  private readonly known = new Map<
    LocalAgentId,
    { readonly status: ProgramStatus; readonly serial: number }
  >();
  private lastSerial = 0;
  private validUntil = 0;
  private inFlight: Promise<void> | undefined;
  private announcedModels = "";

  constructor(options: AgentStatusesOptions) {
    this.options = options;
  }

  /** In the order of the catalogue. A forced check also searches for the programs anew. */
  async check(isForced = false): Promise<readonly LocalAgentStatus[]> {
    if (isForced) await this.checkAll(true);
    else if (Date.now() >= this.validUntil) await (this.inFlight ?? this.checkAll(false));
    return this.current();
  }

  /** Checks one agent anew, and returns what its program says. */
  refresh(agent: LocalAgentId): Promise<ProgramStatus> {
    return this.checkOne(agent, true);
  }

  keySaved(): void {
    this.announce();
  }

  /** Codex may have taken the key into its own sign-in meanwhile, so the programs are asked again. */
  keyRemoved(): void {
    this.validUntil = 0;
    this.announce();
  }

  /** The usable agents as of the last check. */
  models(): readonly Model[] {
    return this.current()
      .filter(({ state }) => state === "ready" || state === "unknown")
      .map(({ id }) => ({
        id: localAgentModelId(id),
        name: localAgentCatalog[id].name,
        provider: localAgentCatalog[id].vendor,
        local: true,
        context: null,
        capacity: null,
        inputPerMillion: null,
        outputPerMillion: null,
        cachedInputPerMillion: null,
      }));
  }

  private current(): readonly LocalAgentStatus[] {
    return localAgentIds.flatMap((id) => {
      const status = this.known.get(id)?.status;
      return status ? [applyAgentKey(status, this.options.hasKey(id))] : [];
    });
  }

  private checkAll(isFresh: boolean): Promise<void> {
    const checking = Promise.all(localAgentIds.map((agent) => this.checkOne(agent, isFresh)))
      .then(() => {
        this.validUntil = Date.now() + cacheMs;
      })
      .finally(() => {
        if (this.inFlight === checking) this.inFlight = undefined;
      });
    this.inFlight = checking;
    return checking;
  }

  private async checkOne(agent: LocalAgentId, isFresh: boolean): Promise<ProgramStatus> {
    const serial = ++this.lastSerial;
    const status = await this.options.check(agent, isFresh);
    // A slow check must not replace the result of one that began later.
    if (serial > (this.known.get(agent)?.serial ?? 0)) this.known.set(agent, { status, serial });
    this.announce();
    return status;
  }

  private announce(): void {
    const models = this.models()
      .map(({ id }) => id)
      .join();
    if (models === this.announcedModels) return;
    this.announcedModels = models;
    this.options.onModelsChange();
  }
}
