import type { Model } from "../../../shared/account/models.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";

const quickChatModes = ["question", "ask", "edits", "plan"] as const;
export type QuickChatMode = (typeof quickChatModes)[number];

export const maxCaptures = 4;

interface Capture {
  readonly id: string;
  readonly name: string;
  readonly dataUrl: string;
}

export interface QuickChatState {
  readonly settings?: PublicSettings;
  readonly models: readonly Model[];
  readonly modelId?: string | undefined;
  /** The path that the person has chosen, or that needs no choosing. */
  readonly project?: string | undefined;
  readonly mode: QuickChatMode;
  readonly text: string;
  readonly images: readonly Capture[];
  readonly screenPermissionNeeded: boolean;
  readonly sending: boolean;
  readonly answering: boolean;
  readonly error: string;
  readonly threadId?: string | undefined;
  readonly threadState?: ThreadState | undefined;
  readonly approvals: readonly ApprovalRequest[];
}

export const initialState: QuickChatState = {
  models: [],
  mode: "question",
  text: "",
  images: [],
  screenPermissionNeeded: false,
  sending: false,
  answering: false,
  error: "",
  approvals: [],
};

/** The modes that the organisation allows. If it allows none of them, sending tells why. */
export function availableModes(settings: PublicSettings | undefined): readonly QuickChatMode[] {
  const allowed = quickChatModes.filter((mode) => settings?.managed.allowedModes?.includes(mode));
  return allowed.length > 0 ? allowed : quickChatModes;
}

/** The first preferred path that is listed, or the only project. Among several, none is guessed. */
export function pickQuickChatProject(
  paths: readonly string[],
  ...preferred: readonly (string | null | undefined)[]
): string | undefined {
  return (
    preferred.find((path) => path && paths.includes(path)) ?? (paths.length === 1 ? paths[0] : undefined)
  );
}

/** Where the next message goes. A question changes nothing, so any project will do for it. */
export function targetProject({ threadState, project, mode, settings }: QuickChatState): string | undefined {
  return (
    threadState?.summary.projectPath ??
    project ??
    (mode === "question" ? settings?.projects[0]?.path : undefined)
  );
}
