/*
 * Lets pages inspect, reveal, export and clear the audit log. Clearing hands the log file to the
 * trash instead of deleting it.
 */
import { writeFile } from "node:fs/promises";
import type { Handlers } from "../../bridge/operations.ts";
import type { Desktop } from "../../desktop/desktop.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { AuditLog } from "../engine/approvals/audit-log.ts";
import type { FileDialogs } from "./support/file-dialogs.ts";

export const auditHandlers = (
  log: AuditLog,
  desktop: Pick<Desktop, "revealPath" | "trash">,
  dialogs: FileDialogs,
): Handlers<"audit"> => ({
  auditInfo: () => log.info(),

  async auditReveal() {
    await desktop.revealPath(log.path);
    return true as const;
  },

  async auditExport() {
    // Read before the dialog opens, so an empty log fails without asking for a path, and entries
    // added meanwhile are not exported.
    const entries = await log.entries();
    if (entries.length === 0) throw new Error(translate("core.main.errors.noAuditEntries"));
    const path = await dialogs.pickSavePath({
      title: translate("core.main.dialogs.exportAuditTitle"),
      defaultPath: "tavrino-audit.json",
      filters: [{ name: "JSON", extensions: ["json"] }],
    });
    // Closing the dialog without a choice is no error: the empty path and the count 0 tell the
    // page that nothing was written.
    if (!path) return { path: "", count: 0 };
    await writeFile(path, `${JSON.stringify(entries, null, 2)}\n`);
    return { path, count: entries.length };
  },

  async auditClear() {
    const { bytes } = await log.info();
    if (bytes > 0) await desktop.trash(log.path);
    return {};
  },
});
