/*
 * Turns unknown input into a hook to store, or into one translated error. The checks run in a
 * fixed order and the first failure returns, so the caller gets a single message. The value is
 * built field by field, which drops any other property of the input.
 */
import { isRecord } from "../is-record.ts";
import { isAbsoluteAnyPlatform } from "../system/platform-paths.ts";
import { translate } from "../texts/translate.ts";
import { type HookInput, hookEvents, hookTimeoutRange } from "./hooks.ts";

const maxCommandLength = 1000;

export type CheckedHook =
  { readonly ok: true; readonly value: HookInput } | { readonly ok: false; readonly error: string };

/** Returns the hook as it is stored, or the message for its first error. */
export function validateHook(input: unknown): CheckedHook {
  const refuse = (error: string): CheckedHook => ({ ok: false, error });
  if (!isRecord(input)) return refuse(translate("core.hooks.errors.invalidConfig"));
  const event = hookEvents.find((known) => known === input.event);
  if (!event) return refuse(translate("core.hooks.errors.invalidEvent"));
  const projectPath = trimmed(input.projectPath);
  const isProject = projectPath === "*" || isAbsoluteAnyPlatform(projectPath);
  if (!isProject || projectPath.includes("\0")) return refuse(translate("core.hooks.errors.invalidProject"));
  const command = trimmed(input.command);
  if (command === "") return refuse(translate("core.hooks.errors.emptyCommand"));
  // Measured after trimming: 1000 characters pass, 1001 are refused.
  if (command.length > maxCommandLength || command.includes("\0")) {
    return refuse(translate("core.hooks.errors.invalidCommand"));
  }
  const { min, max } = hookTimeoutRange;
  // Anything but an integer number, such as "30" or 2.5, counts as 0 and is then judged by the
  // range.
  const timeoutSec = Number.isInteger(input.timeoutSec) ? Number(input.timeoutSec) : 0;
  if (timeoutSec < min || timeoutSec > max) {
    return refuse(translate("core.hooks.errors.invalidTimeout", { min, max }));
  }
  // An empty id is left out of the value altogether, since spreading false adds no property.
  const id = trimmed(input.id);
  return {
    ok: true,
    value: {
      ...(id !== "" && { id }),
      projectPath,
      event,
      command,
      timeoutSec,
      enabled: Boolean(input.enabled),
    },
  };
}

const trimmed = (value: unknown): string => (typeof value === "string" ? value.trim() : "");
