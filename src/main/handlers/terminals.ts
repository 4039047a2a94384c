/*
 * Passes the terminal operations of the windows on to the shared terminals service. Creating one
 * is the only step with a check: the folder goes through requireKnownRoot first, and if that
 * throws, no terminal is created.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Terminals } from "../workspace/terminals/terminals.ts";
import type { KnownFolders } from "./support/known-folders.ts";

export const terminalHandlers = (
  terminals: Terminals,
  { requireKnownRoot }: Pick<KnownFolders, "requireKnownRoot">,
): Handlers<"terminals"> => ({
  termCreate: async (windowId, folder) => ({
    id: await terminals.create(await requireKnownRoot(folder), windowId),
  }),
  termWrite: (id, data) => terminals.write(id, data),
  termResize: (id, columns, rows) => terminals.resize(id, columns, rows),
  termHold: (id, isHeld) => terminals.hold(id, isHeld),
  termKill: (id) => terminals.kill(id),
  termBusy: (id) => terminals.isBusy(id),
});
