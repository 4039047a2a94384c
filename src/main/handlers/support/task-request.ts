/*
 * Checks a task described by a page and builds the request that the engine starts from, throwing a
 * translated message when something is missing or locked. readTask looks at the project, prompt,
 * mode and connection in that order. The lock check and the reading of attachments stand apart
 * because messages to existing threads go through them as well.
 */
import type { AgentMode, EffortLevel } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { MessageParts, StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { type AttachmentRules, attachablePaths } from "./attachable-paths.ts";

/** A new task as a page describes it. */
export interface GivenTask extends MessageParts {
  readonly projectPath?: string;
  readonly noFolder?: boolean;
  readonly prompt: string;
  readonly mode?: AgentMode;
  readonly effort: EffortLevel;
  readonly budgetUsd: number | null;
}

/** Throws a message for the person when the task can't be started as described. */
export async function readTask(
  given: GivenTask,
  settings: SettingsStore,
  rules: AttachmentRules,
): Promise<Omit<StartThreadRequest, "modelId">> {
  const { noFolder, effort, budgetUsd, mode } = given;
  // noFolder wins over a project path that is also given; the path is then ignored.
  const project = noFolder ? undefined : settings.getProject(given.projectPath ?? "");
  if (!noFolder && !project) throw new Error(translate("core.main.errors.addProjectFirst"));
  const prompt = given.prompt.trim();
  if (!prompt) throw new Error(translate("core.main.errors.emptyPrompt"));
  if (!mode) throw new Error(translate("core.main.errors.invalidMode"));
  assertUnlocked(mode, settings);
  // A project can outlast the connection it was added with, so the connection is looked up again
  // for each task.
  const remote = project?.remote;
  if (remote && !settings.sshConnection(remote.connectionId)) {
    throw new Error(translate("core.ssh.errors.connectionGone"));
  }
  // A scratch folder is requested only here, after the checks above, so a task that they refuse
  // leaves none behind.
  return {
    projectPath: project?.path ?? (await settings.newScratchFolder()),
    ...(noFolder && { noFolder }),
    ...(remote && { remote }),
    prompt,
    mode,
    effort,
    budgetUsd,
    ...(await readParts(given, settings, rules)),
  };
}

export async function readParts(
  { images, files = [], paths = [] }: MessageParts,
  settings: SettingsStore,
  rules: AttachmentRules,
): Promise<MessageParts> {
  // The limits are read at each call. Surplus files are dropped without an error, while the limit
  // for paths is handed to attachablePaths.
  const { maxMentionedFiles, maxAttachments } = settings.prefs();
  return {
    images,
    files: files.slice(0, maxMentionedFiles),
    paths: await attachablePaths(paths, maxAttachments, rules),
  };
}

export function assertUnlocked(mode: AgentMode, settings: Pick<SettingsStore, "prefs">): void {
  if (mode === "full" && settings.prefs().fullAccessLocked) {
    throw new Error(translate("core.main.errors.fullAccessLocked"));
  }
}
