/*
 * Draws one agent as a card: its state as a dot and a line of text, its tags, its buttons and,
 * below them, whatever is going on with it. The status comes from the parent, while the last job
 * and test result are read from the page's store. The parts below are independent of each other,
 * so a test result, a job, a key and a hint can appear together.
 */
import { localAgentCatalog } from "../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentStatus } from "../../../shared/system/local-agents.ts";
import { Dot, type DotState, Tag } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { Card } from "../lists/card-list.tsx";
import { FinePrint } from "../lists/list-page.tsx";
import { AgentActions } from "./agent-actions.tsx";
import { AgentKey } from "./agent-key.tsx";
import { describeState } from "./agent-texts.ts";
import type { AgentsPage } from "./agents-page.ts";
import { LocalAgentJobRow } from "./local-agent-job-row.tsx";
import styles from "./local-agents.module.css";
import { ProbeResult } from "./probe-result.tsx";

/**
 * The `Record` type demands an entry for each state, so a state added to `LocalAgentStatus`
 * doesn't compile until it has a dot.
 */
const dotStates: Readonly<Record<LocalAgentStatus["state"], DotState>> = {
  ready: "on",
  unknown: "running",
  signedOut: "waiting",
  missing: "off",
  error: "error",
};

export function LocalAgentCard({
  page,
  status,
}: {
  readonly page: AgentsPage;
  readonly status: LocalAgentStatus;
}) {
  const { t } = useLocale();
  const { id: agent, state, version, path, bundled } = status;
  const { name, vendor, installCommand, loginCommand } = localAgentCatalog[agent];
  // Selects this agent's entry alone, and so does the next line; the card has no use for the jobs
  // and probes of others.
  const job = useStore(page.store, ({ jobs }) => jobs[agent]);
  const probe = useStore(page.store, ({ probes }) => probes[agent]);
  // The command for the terminal helps only where the user has something to do. A missing agent
  // whose install failed shows it again; during a running job the job's row takes its place, and a
  // bundled agent doesn't get one.
  const hasHint = (state === "missing" || state === "signedOut") && !bundled && job?.phase !== "running";
  // The path is isolated as left-to-right text, so that its parts keep their order in a
  // right-to-left language. Without a path, the separator before it goes too.
  return (
    <Card
      icon={<Dot state={dotStates[state]} />}
      title={name}
      badges={
        <>
          <Tag>{vendor}</Tag>
          {version && <Tag isCode>{version}</Tag>}
          {bundled && (
            <span title={t("settings.localAgents.bundledHint")}>
              <Tag>{t("settings.localAgents.bundled")}</Tag>
            </span>
          )}
        </>
      }
      details={
        <p title={path ?? undefined} className={styles.state}>
          {describeState(status)}
          {path && " · "}
          {path && <bdi dir="ltr">{path}</bdi>}
        </p>
      }
      actions={<AgentActions page={page} status={status} />}
    >
      <div className={styles.extras}>
        {probe && <ProbeResult agent={agent} probe={probe} />}
        {job && <LocalAgentJobRow page={page} job={job} />}
        <AgentKey page={page} agent={agent} />
        {hasHint && (
          <FinePrint>
            <span className="selectable">
              {state === "missing"
                ? t("settings.localAgents.installHint", { command: installCommand })
                : t("settings.localAgents.loginHint", { command: loginCommand })}
            </span>
          </FinePrint>
        )}
      </div>
    </Card>
  );
}
