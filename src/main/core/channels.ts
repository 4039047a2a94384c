import { WrongArgument } from "../../bridge/arguments.ts";
import type { OperationRow } from "../../bridge/operation.ts";
import {
  type GroupName,
  type Handlers,
  type OperationName,
  operationGroups,
} from "../../bridge/operations.ts";
import type { DesktopWindow, PageCall, PageHost } from "../../desktop/desktop.ts";
import { isRecord } from "../../shared/is-record.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { ApplicationWindows } from "./application-windows.ts";
import { isTrustedSender, mayCall } from "./trusted-sender.ts";
import { describeFailure, wrapResult } from "./wrap-result.ts";

/**
 * Answers the calls of pages. bridge/operations.ts declares what can be called and with which arguments.
 * main/handlers has one file for each group: a thin map from function name to handler, whose arguments have
 * already been validated.
 *
 *     export const fileHandlers = (files: ProjectFiles): Handlers<"files"> => ({
 *       listFiles: async (root) => ({ files: await files.list(root) }),
 *     });
 *
 * main/stages/handlers.ts joins the groups. The handler of an operation of the form `result` returns its
 * fields, and throws an error with a message for the person.
 */
export function createChannels({
  handlers,
  windows,
  settings,
  pageServer,
  onCall,
  onSettingsChanged,
}: ChannelOptions): Channels {
  const entries = new Map<string, Entry>();
  for (const [group, functions] of Object.entries(handlers)) {
    const rows: Readonly<Record<string, OperationRow>> = operationGroups[group as GroupName];
    for (const [name, handle] of Object.entries(functions)) {
      const row = rows[name];
      if (row) entries.set(row.channel, { name: name as OperationName, row, handle: handle as Handle });
    }
  }

  const findEntry = (call: PageCall): Entry | undefined => {
    const entry = entries.get(call.channel);
    const isAllowed =
      entry && isTrustedSender(call, windows, pageServer) && mayCall(entry.name, call.window, windows);
    return isAllowed ? entry : undefined;
  };

  return {
    async answer(call) {
      const entry = findEntry(call);
      if (!entry || entry.row.answers.form === "none") {
        throw new Error(translate("core.main.errors.untrustedSender"));
      }
      onCall?.(entry.name);
      const answer = await answerCall(entry, call, settings);
      if (entry.name !== "getSettings" && holdsSettings(entry.row, answer)) onSettingsChanged?.(call.window);
      return answer;
    },

    receive(call) {
      const entry = findEntry(call);
      if (entry?.row.answers.form !== "none") return;
      answerCall(entry, call, settings).catch((error: unknown) => {
        console.error(`${entry.name} failed`, error);
      });
    },
  };
}

export type Channels = Pick<PageHost, "answer" | "receive">;

export interface ChannelOptions {
  readonly handlers: { readonly [Group in GroupName]?: Handlers<Group> };
  readonly windows: ApplicationWindows;
  /** What operations that change settings return when their arguments are rejected. */
  readonly settings: () => PublicSettings | Promise<PublicSettings>;
  /** Where a development build has its pages from. */
  readonly pageServer?: string | undefined;
  /** This window gets the new settings with its answer; the others have to be told. */
  readonly onSettingsChanged?: (window: DesktopWindow) => void;
  readonly onCall?: (operation: OperationName) => void;
}

const holdsSettings = ({ answers }: OperationRow, answer: unknown): boolean =>
  answers.form === "settings" || (isRecord(answer) && "settings" in answer);

type Handle = (...args: readonly unknown[]) => unknown;

interface Entry {
  readonly name: OperationName;
  readonly row: OperationRow;
  readonly handle: Handle;
}

async function answerCall({ row, handle }: Entry, call: PageCall, settings: ChannelOptions["settings"]) {
  const run = () => {
    const args = row.takes.readers.map((read, index) => read(call.args[index]));
    return handle(...(row.takes.isWindowNamed ? [call.window.id, ...args] : args));
  };
  const { form, neutral } = row.answers;
  if (form === "result") return wrapResult(run);
  try {
    return await run();
  } catch (error) {
    if (!(error instanceof WrongArgument)) throw error;
    if (form === "settings") return settings();
    if (neutral) return neutral[0];
    throw new Error(describeFailure(error));
  }
}
