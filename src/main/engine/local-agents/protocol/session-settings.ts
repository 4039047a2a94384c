import { isRecord } from "../../../../shared/is-record.ts";
import type { AgentMode } from "../../../../shared/settings/preferences.ts";

export type SettingId = "mode" | "model";

/** The mode or the model of an agent's session. */
export interface SessionSetting {
  readonly id: SettingId;
  readonly current: string | undefined;
  readonly options: readonly { readonly value: string; readonly name: string }[];
  /** False for an agent that knows only the older `modes` and `models`, such as Gemini CLI. */
  readonly isConfigOption: boolean;
}

/** Reads the answer to "session/new", or an update of the configuration. */
export function readSetting(session: unknown, id: SettingId): SessionSetting {
  const { configOptions, modes, models } = recordOf(session);
  const option = listOf(configOptions).find((each) => each.id === id);
  const [current, options] = option
    ? [option.currentValue, option.options]
    : id === "mode"
      ? [recordOf(modes).currentModeId, recordOf(modes).availableModes]
      : [recordOf(models).currentModelId, recordOf(models).availableModels];
  return {
    id,
    current: textOf(current),
    options: listOf(options)
      .flatMap((each) => (Array.isArray(each.options) ? listOf(each.options) : [each]))
      .flatMap((each) => {
        const value = textOf(each.value ?? each.id ?? each.modelId);
        return value ? { value, name: textOf(each.name) || value } : [];
      }),
    isConfigOption: option !== undefined,
  };
}

export function changeRequest(
  { id, isConfigOption }: SessionSetting,
  value: string,
): [method: string, params: object] {
  if (isConfigOption) return ["session/set_config_option", { configId: id, value }];
  return [`session/set_${id}`, { [`${id}Id`]: value }];
}

/** Always a mode in which the agent asks, so that the guard sees its steps. Undefined when it offers none. */
export function agentModeFor(mode: AgentMode, { options }: SessionSetting): string | undefined {
  const candidates = [mode === "plan" || mode === "question" ? "plan" : "default", "read-only"];
  return candidates.find((candidate) => options.some(({ value }) => value === candidate));
}

const recordOf = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(recordOf) : []);
const textOf = (value: unknown) => (typeof value === "string" ? value : undefined);
