/*
 * Holds the state of the local agents page in one store and offers the actions that change it.
 * `start` loads keys, statuses and jobs and then follows job updates; the function it returns has
 * to be called when the page goes. The actions call `orvane`, turn a rejection into a plain
 * failure value, write the outcome to the store and mostly report it as a toast. Ended jobs and
 * changed keys make the statuses stale, so both lead to a new load.
 */
import type {
  LocalAgentId,
  LocalAgentJob,
  LocalAgentKeys,
  LocalAgentProbe,
  LocalAgentStatus,
} from "../../../shared/system/local-agents.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { createStore } from "../../base/state/store.ts";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import type { SettingsContextValue } from "../settings-context.ts";
import { describeJobEnd } from "./agent-texts.ts";

/**
 * An agent without an entry and one whose entry is undefined mean the same, so an entry can be
 * cleared by setting it to undefined.
 */
type ByAgent<Value> = { readonly [Id in LocalAgentId]?: Value | undefined };

export interface AgentsPageState {
  /** Undefined until the first check has ended. */
  readonly statuses: readonly LocalAgentStatus[] | undefined;
  /**
   * True only during `checkAgain`; the loads that follow a job or a key change run without it.
   */
  readonly isRefreshing: boolean;
  readonly hasCheckFailed: boolean;
  readonly testing: ByAgent<boolean>;
  readonly probes: ByAgent<LocalAgentProbe>;
  /**
   * The latest job of each agent, which stays after its end until `checkAgain` succeeds.
   */
  readonly jobs: ByAgent<LocalAgentJob>;
  readonly keys: LocalAgentKeys;
  readonly dialog: { readonly kind: "install" | "remove-key"; readonly agent: LocalAgentId } | undefined;
  readonly keyFormAgent: LocalAgentId | undefined;
}

export type AgentsPage = ReturnType<typeof createAgentsPage>;

/** The state of the page and what its controls do. A rejected call counts as a failure and never stops the page. */
export function createAgentsPage(orvane: typeof window.orvane, toast: SettingsContextValue["toast"]) {
  const store = createStore<AgentsPageState>({
    statuses: undefined,
    isRefreshing: false,
    hasCheckFailed: false,
    testing: {},
    probes: {},
    jobs: {},
    keys: {},
    dialog: undefined,
    keyFormAgent: undefined,
  });

  // Replaces the agent's previous job and builds on the current map, so the jobs of other agents
  // are kept.
  const showJob = (job: LocalAgentJob) => store.set(({ jobs }) => ({ jobs: { ...jobs, [job.agent]: job } }));

  /** Returns whether it worked; otherwise the old list stays. */
  async function loadStatuses(isForced = false): Promise<boolean> {
    const statuses = await orvane.localAgentStatuses(isForced).catch(() => undefined);
    // Success clears an earlier failure here, for every caller. A failure is left to the callers,
    // as only the first load and `checkAgain` show it.
    if (statuses) store.set({ statuses, hasCheckFailed: false });
    return statuses !== undefined;
  }

  const loadKeys = async () => store.set({ keys: await orvane.localAgentKeys().catch(() => ({})) });

  // The order matters to callers: they await the keys, so the store has been updated before a form
  // or dialog closes. The last probe was made with the old key and is dropped. The statuses load
  // in the background.
  async function keyChanged(agent: LocalAgentId): Promise<void> {
    await loadKeys();
    store.set(({ probes }) => ({ probes: { ...probes, [agent]: undefined } }));
    void loadStatuses();
  }

  return {
    store,

    /** Returns the function that stops following the jobs. */
    start(): () => void {
      void loadKeys();
      // Sets the flag also after a failure, when `statuses` is still undefined, so that the page
      // can tell a failed check from one that is still running.
      void loadStatuses().then((isLoaded) => store.set({ hasCheckFailed: !isLoaded }));
      void orvane.localAgentJobs().then(
        (jobs) => jobs.forEach(showJob),
        (error: unknown) => console.error("The running jobs could not be listed:", error),
      );
      return orvane.onUpdate((message) => {
        // Updates of other kinds arrive through the same channel.
        if (message.type !== "local-agent-job") return;
        showJob(message.job);
        // Also for a job that was started before this page was opened.
        if (message.job.phase !== "running") void loadStatuses();
      });
    },

    async checkAgain(): Promise<void> {
      // A second click during a check does nothing, so there is one toast for each check.
      if (store.get().isRefreshing) return;
      store.set({ isRefreshing: true });
      const isLoaded = await loadStatuses(true);
      store.set({ isRefreshing: false, hasCheckFailed: !isLoaded });
      if (!isLoaded) return toast("error", translate("settings.localAgents.checkFailed"));
      // A successful check makes old results obsolete. Running jobs are kept, since their rows are
      // still needed: of one running and one failed job, only the running one remains.
      const running = Object.entries(store.get().jobs).filter(([, job]) => job?.phase === "running");
      store.set({ probes: {}, jobs: Object.fromEntries(running) });
      toast("ok", translate("settings.localAgents.checked"));
    },

    async test(agent: LocalAgentId): Promise<void> {
      // Both updates start from the current maps, so tests of two agents can overlap without
      // undoing each other's entries.
      store.set(({ testing }) => ({ testing: { ...testing, [agent]: true } }));
      const probe = await orvane.localAgentProbe(agent).catch(() => ({ ok: false, error: "failed" }));
      store.set(({ testing, probes }) => ({
        testing: { ...testing, [agent]: false },
        probes: { ...probes, [agent]: probe },
      }));
    },

    async runJob(agent: LocalAgentId, kind: LocalAgentJob["kind"]): Promise<void> {
      // Shown before the call, so that the buttons are disabled at once and don't wait for the
      // first update.
      showJob({ agent, kind, phase: "running" });
      const ending = kind === "login" ? orvane.localAgentLogin(agent) : orvane.localAgentInstall(agent);
      // A rejected call has no job to show, so a failed one is made up; without it the row would
      // stay at "running".
      const job = await ending.catch((): LocalAgentJob => ({ agent, kind, phase: "failed" }));
      showJob(job);
      // Another window has already started the job.
      if (job.phase === "running") return;
      const { tone, text } = describeJobEnd(job);
      toast(tone, text);
    },

    /** The job's end arrives as an update. */
    cancelJob: (agent: LocalAgentId) => orvane.localAgentCancel(agent).catch(() => false),

    async sendCode(agent: LocalAgentId, code: string): Promise<boolean> {
      const isSent = await orvane.localAgentSendCode(agent, code).catch(() => false);
      if (!isSent) toast("error", translate("settings.localAgents.codeFailed"));
      return isSent;
    },

    /** Returns why the key was not saved; undefined when it was. */
    async saveKey(agent: LocalAgentId, key: string): Promise<string | undefined> {
      const answer = await orvane.localAgentSetKey(agent, key).catch(() => undefined);
      // No answer means that the call itself failed; an answer that is not `ok` means that the key
      // was refused. In both cases the form stays open, because the code that closes it is not
      // reached.
      if (!answer?.ok) return translate(`settings.localAgents.apiKey.${answer ? "invalid" : "saveFailed"}`);
      await keyChanged(agent);
      keepFocusNearby(() => store.set({ keyFormAgent: undefined }));
      // The key is in use in both cases; one that was not persisted gets a warning instead of a
      // plain confirmation.
      if (answer.persisted) toast("ok", translate("settings.localAgents.apiKey.saved"));
      else toast("warn", translate("settings.localAgents.apiKey.savedSession"));
      return undefined;
    },

    async removeKey(agent: LocalAgentId): Promise<void> {
      const isRemoved = await orvane.localAgentRemoveKey(agent).catch(() => false);
      // Awaited before the dialog closes, so the card behind it is already up to date. After a
      // failure the keys are unchanged and need no reload, but the dialog closes all the same.
      if (isRemoved) await keyChanged(agent);
      store.set({ dialog: undefined });
      if (isRemoved) toast("ok", translate("settings.localAgents.apiKey.removed"));
      else toast("error", translate("settings.localAgents.apiKey.removeFailed"));
    },

    async openLink(url: string): Promise<void> {
      const answer = await orvane.openTarget(url).catch(() => undefined);
      if (!answer?.ok) toast("error", translate("settings.localAgents.openFailed"));
    },

    async copyCommand(command: string): Promise<void> {
      if (await copyToClipboard(command)) toast("ok", translate("settings.localAgents.copied"));
      else toast("error", translate("settings.localAgents.copyFailed"));
    },
  };
}
