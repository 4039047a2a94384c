import type { Model } from "../../../shared/account/models.ts";
import type { ManagedPolicy } from "../../../shared/settings/policy.ts";

/** The gateway's models as it last listed them. Those that the organisation doesn't allow are not there. */
export class GatewayModels {
  private listed: readonly Model[] = [];
  private readonly policy: () => Pick<ManagedPolicy, "allowedModels">;

  constructor(policy: () => Pick<ManagedPolicy, "allowedModels">) {
    this.policy = policy;
  }

  /** The policy may have changed since they were listed, so it is asked each time. */
  current(): readonly Model[] {
    return this.allowed(this.listed);
  }

  allowed(models: readonly Model[]): readonly Model[] {
    const { allowedModels } = this.policy();
    return allowedModels ? models.filter(({ id }) => allowedModels.includes(id)) : models;
  }

  replace(models: readonly Model[]): void {
    this.listed = models;
  }
}
