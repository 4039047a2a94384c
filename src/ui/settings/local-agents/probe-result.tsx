/*
 * Shows how a probe of a local agent went, and lets the person pick a model when the probe brought
 * back a list. A successful probe can add a note about the bundled runtime and the dropdown; a
 * failed one leaves just its notice. The choice is kept per agent in the "localAgentModels"
 * setting.
 */
import {
  localAgentCatalog,
  preferredAgentModel,
  withAgentModel,
} from "../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId, LocalAgentModels, LocalAgentProbe } from "../../../shared/system/local-agents.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { FinePrint } from "../lists/list-page.tsx";
import { RowDropdown } from "../rows/row-dropdown.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { describeProbeResult } from "./agent-texts.ts";
import styles from "./local-agents.module.css";

export function ProbeResult({
  agent,
  probe,
}: {
  readonly agent: LocalAgentId;
  readonly probe: LocalAgentProbe;
}) {
  const { t } = useLocale();
  // A failed probe is read as an empty object, so runtime and models are undefined and both
  // optional parts drop out.
  const { runtime, models } = probe.ok ? probe : {};
  return (
    <>
      <Notice tone={probe.ok ? "ok" : "error"}>{describeProbeResult(probe)}</Notice>
      {runtime && !runtime.useOwn && (
        <FinePrint>
          {t("settings.localAgents.bundledRuntime", {
            bundled: runtime.bundledVersion ?? "?",
            own: runtime.ownVersion ?? "?",
          })}
        </FinePrint>
      )}
      {models && <ModelChoice agent={agent} models={models} />}
    </>
  );
}

function ModelChoice({ agent, models }: { readonly agent: LocalAgentId; readonly models: LocalAgentModels }) {
  const { t } = useLocale();
  // The new value is built from the settings that save passes to the callback, not from those of
  // this render, so choices for other agents aren't overwritten with older ones.
  const { save } = useSettings();
  // This may name a model that is missing from the options. The dropdown then shows "", the
  // default entry, while the stored choice stays as it is until the person picks again.
  const chosen = preferredAgentModel(useSetting("localAgentModels"), agent);
  const label = t("settings.localAgents.model", { agent: localAgentCatalog[agent].name });
  return (
    <div className={styles.line}>
      <span className={styles.words}>{label}</span>
      <RowDropdown
        label={label}
        // An agent ignores a model that it no longer offers.
        value={models.options.find(({ value }) => value === chosen)?.value ?? ""}
        options={[
          { value: "", label: t("settings.localAgents.modelDefault", { model: models.current || "?" }) },
          ...models.options.map(({ value, name }) => ({ value, label: name, hint: value })),
        ]}
        onChange={(model) =>
          void save("localAgentModels", ({ localAgentModels }) => ({
            localAgentModels: withAgentModel(localAgentModels, agent, model),
          }))
        }
      />
    </div>
  );
}
