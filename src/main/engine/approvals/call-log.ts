/*
 * Turns an agent's call into a line of text and, if the preference is on, into an audit entry.
 * `record` describes the call and passes the text to `recordText`, which adds the time and the
 * thread's details and appends without waiting. `describe` can also be used alone, as it writes
 * nothing.
 */
import type { ToolCall } from "../../../agent/agent.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { AuditDecision } from "../../../shared/threads/audit-log.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { EngineParts } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { AuditLog } from "./audit-log.ts";
import { describeCall } from "./describe-call.ts";

/** Describes agents' calls, and writes their outcome to the audit log if that is enabled. */
export class CallLog {
  readonly file: AuditLog;
  private readonly settings: SettingsStore;
  private readonly parts: Pick<EngineParts, "browser" | "mcpOriginOf">;

  constructor(settings: SettingsStore, parts: Pick<EngineParts, "browser" | "mcpOriginOf">) {
    this.file = new AuditLog(settings.userDataDir());
    this.settings = settings;
    this.parts = parts;
  }

  /** `thread` is absent for a call that belongs to no thread. */
  record(thread: LiveThread | undefined, call: ToolCall, decision: AuditDecision, reason?: string): void {
    // The text is built even while the log is off, because only `recordText` checks the
    // preference.
    this.recordText(thread, call.toolName, this.describe(thread, call), decision, reason);
  }

  /** Logs something that is not a tool call. `detail` must not contain a credential. */
  recordText(
    thread: LiveThread | undefined,
    tool: string,
    detail: string,
    decision: AuditDecision,
    reason?: string,
  ): void {
    if (!this.settings.prefs().auditLog) return;
    // Without a thread its fields become empty strings, so they are present in each entry; an
    // empty `reason` is left out.
    this.file.append({
      at: new Date().toISOString(),
      threadId: thread?.id ?? "",
      title: thread?.summary.title ?? "",
      project: thread?.summary.projectPath ?? "",
      mode: thread?.mode ?? "",
      tool,
      detail,
      decision,
      ...(reason && { reason }),
    });
  }

  describe(thread: LiveThread | undefined, call: ToolCall): string {
    const { mcpOriginOf, browser } = this.parts;
    // The input may have any shape. A `tab_id` that is no string, such as 3, counts as missing,
    // and `pageAddress` then chooses the tab.
    const tabId = isRecord(call.input) ? call.input.tab_id : undefined;
    return describeCall(call, {
      cwd: thread?.summary.cwd ?? "/",
      isRemote: thread?.summary.remote !== undefined,
      mcpOrigin: mcpOriginOf(call.toolName),
      pageAddress: browser.pageAddress(typeof tabId === "string" ? tabId : undefined),
    });
  }
}
