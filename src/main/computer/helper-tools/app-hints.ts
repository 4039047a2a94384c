/*
 * Looks up the first note that fits an application and puts it before a tool's result. What a
 * session has had is remembered by table row, so Edge and Chrome, which share a row, yield one
 * note between them.
 */
import type { ToolContentBlock } from "../../../agent/tool.ts";
import { appNotes } from "./app-notes.ts";
import type { HelperAppSummary } from "./helper-records.ts";

type NamedApp = Pick<HelperAppSummary, "name" | "bundleId">;

const maxSessions = 200;

/** Gives each agent session the note about a well-known application once. */
export class AppHints {
  private readonly givenBySession = new Map<string, Set<object>>();

  /** Returns undefined when there is no note, or the session has had it. */
  takeLine(sessionId: string, { name, bundleId }: NamedApp): string | undefined {
    const id = bundleId.toLowerCase();
    const row = appNotes.find(
      ({ exactly = [], beginsWith = [] }) =>
        exactly.includes(id) || beginsWith.some((start) => id.startsWith(start)),
    );
    const given = this.givenBySession.get(sessionId) ?? new Set();
    if (!row || given.has(row)) return undefined;
    this.givenBySession.set(sessionId, given.add(row));
    // A Map keeps insertion order, so the first key is the session that got its first note
    // earliest. The 201st session pushes it out, and it may then get notes again.
    const [oldest = ""] = this.givenBySession.keys();
    if (this.givenBySession.size > maxSessions) this.givenBySession.delete(oldest);
    return `About ${name}: ${row.note}`;
  }

  prepend(
    blocks: readonly ToolContentBlock[],
    sessionId: string,
    app: NamedApp,
  ): readonly ToolContentBlock[] {
    const text = this.takeLine(sessionId, app);
    return text === undefined ? blocks : [{ type: "text", text }, ...blocks];
  }
}
