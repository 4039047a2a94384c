/*
 * Turns the states, test results and jobs of agents into translated texts. The functions keep no
 * state and change nothing, so they can be called while rendering as well as for a toast. Several
 * text keys are put together from a state, phase or action, so a new value of one of these needs a
 * matching text.
 */
import { localAgentCatalog } from "../../../shared/system/local-agent-catalog.ts";
import type {
  LocalAgentJob,
  LocalAgentProbe,
  LocalAgentStatus,
} from "../../../shared/system/local-agents.ts";
import { translate } from "../../../shared/texts/translate.ts";

export function describeState({ state, auth }: LocalAgentStatus): string {
  // Only a ready agent names how it is signed in; with another `auth`, or in another state, the
  // text follows from the state alone.
  if (state === "ready" && auth === "subscription")
    return translate("settings.localAgents.state.readySubscription");
  if (state === "ready" && auth === "apiKey") return translate("settings.localAgents.state.readyApiKey");
  return translate(`settings.localAgents.state.${state}`);
}

export function describeProbeResult(probe: LocalAgentProbe): string {
  // Two known errors have their own texts. Another error is shown as it came, but cut: of 500
  // characters the first 160 remain.
  if (!probe.ok) {
    const error =
      probe.error === "missing" || probe.error === "timeout"
        ? translate(`settings.localAgents.probe.errors.${probe.error}`)
        : translate("settings.localAgents.probe.errors.other", { detail: probe.error.slice(0, 160) });
    return translate("settings.localAgents.probe.failed", { error });
  }
  const { agentName, agentVersion, capabilities } = probe;
  // Absent parts drop out before joining. With `loadSession` and `images` but no `mcpHttp`, the
  // line has three parts with two separators; without a version, the name stands alone and has no
  // trailing space.
  return [
    translate("settings.localAgents.probe.ok", {
      agent: [agentName, agentVersion].filter(Boolean).join(" "),
    }),
    capabilities.loadSession && translate("settings.localAgents.probe.features.resume"),
    capabilities.images && translate("settings.localAgents.probe.features.images"),
    capabilities.mcpHttp && translate("settings.localAgents.probe.features.mcp"),
  ]
    .filter(Boolean)
    .join(" · ");
}

export interface JobReport {
  readonly tone: "ok" | "warn" | "error";
  readonly text: string;
}

/** For a job that has ended. */
export function describeJobEnd({ agent: id, kind, phase }: LocalAgentJob): JobReport {
  const agent = localAgentCatalog[id].name;
  // The first half of a text key: a cancelled login gives "settings.localAgents.signInCancelled".
  // Success doesn't use it, as its keys have another form.
  const action = kind === "login" ? "signIn" : "install";
  switch (phase) {
    case "succeeded":
      return {
        tone: "ok",
        text: translate(`settings.localAgents.${kind === "login" ? "signedIn" : "installed"}`, { agent }),
      };
    case "cancelled":
      return { tone: "warn", text: translate(`settings.localAgents.${action}Cancelled`) };
    case "timeout":
      return { tone: "error", text: translate(`settings.localAgents.${action}Timeout`) };
    // Takes each phase not named above, "failed" among them. A running job would also be reported
    // as failed here, so callers have to rule that out first.
    default:
      return { tone: "error", text: translate(`settings.localAgents.${action}Failed`, { agent }) };
  }
}

export function describeRunningJob({ agent: id, kind, progress }: LocalAgentJob): string {
  const agent = localAgentCatalog[id].name;
  if (kind === "login") return translate("settings.localAgents.signInWaiting");
  // Compared with undefined because 0 is a valid progress: a download that has just begun shows 0
  // percent rather than the text without a number.
  return progress === undefined
    ? translate("settings.localAgents.installRunning", { agent })
    : translate("settings.localAgents.downloadRunning", { agent, percent: progress });
}
