import type { Model } from "../../../shared/account/models.ts";
import type { PreferenceStore } from "../store/preferences.ts";
import { fetchModels } from "./fetch-models.ts";
import { type GatewaySettings, readForConnection } from "./read-for-connection.ts";

/** The gateway's models as it last listed them. Those that the organisation doesn't allow are not there. */
export class GatewayModels {
  /** Asks the gateway in use. Rejects with a message for the person; the former list then stays. */
  readonly refresh: () => Promise<readonly Model[]>;
  private listed: readonly Model[] = [];
  private readonly settings: Pick<PreferenceStore, "managedPolicy">;

  constructor(settings: GatewaySettings & Pick<PreferenceStore, "managedPolicy">) {
    this.settings = settings;
    this.refresh = readForConnection(settings, fetchModels, (models) => this.replace(models));
  }

  /** The policy may have changed since the models were listed, so it is applied on each call. */
  current(): readonly Model[] {
    return this.allowed(this.listed);
  }

  allowed(models: readonly Model[]): readonly Model[] {
    const { allowedModels } = this.settings.managedPolicy();
    return allowedModels ? models.filter(({ id }) => allowedModels.includes(id)) : models;
  }

  replace(models: readonly Model[]): void {
    this.listed = models;
  }
}
