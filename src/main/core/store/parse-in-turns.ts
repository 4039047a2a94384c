import { createYielder } from "../../../shared/node/pause.ts";

const [quote = 0, backslash, comma, openList, closeList, openRecord, closeRecord] = Buffer.from('"\\,[]{}');

/**
 * `JSON.parse` for a record of megabytes, which would block the main process for more than a frame. The lists
 * in its fields are cut between their entries, and parsed in portions of about this size. From 128 KB on, V8
 * gives each portion's text pages of its own, which can take longer than parsing it.
 */
export async function parseInTurns(json: Buffer, portionBytes = 64 * 1024): Promise<unknown> {
  const isRecord = json[0] === openRecord;
  if (!isRecord || json.length <= portionBytes) return JSON.parse(json.toString());
  const pause = createYielder();
  const lists: [name: string, entries: unknown[]][] = [];
  /** The record with empty lists. */
  let rest = "";
  let restStart = 0;
  let name = "";
  let entries: unknown[] | undefined;
  let portionStart = 0;
  let depth = 0;
  for (let at = 0; at < json.length; at++) {
    const byte = json[at];
    if (byte === quote) {
      const end = endOfString(json, at);
      // The last text before a list is its name.
      if (depth === 1) name = json.toString("utf8", at, end + 1);
      at = end;
    } else if (byte === openRecord || byte === openList) {
      depth++;
      if (depth !== 2 || byte !== openList) continue;
      rest += json.toString("utf8", restStart, at + 1);
      portionStart = at + 1;
      entries = [];
    } else if (byte === closeRecord || byte === closeList || byte === comma) {
      const isEnd = byte !== comma;
      const isBetween = entries && depth === 2;
      if (isEnd) depth--;
      if (!entries || !isBetween || (!isEnd && at - portionStart < portionBytes)) continue;
      await pause();
      for (const entry of JSON.parse(`[${json.toString("utf8", portionStart, at)}]`)) entries.push(entry);
      portionStart = at + 1;
      if (!isEnd) continue;
      lists.push([JSON.parse(name), entries]);
      entries = undefined;
      restStart = at;
    }
  }
  return { ...JSON.parse(rest + json.toString("utf8", restStart)), ...Object.fromEntries(lists) };
}

/** Returns the place of the closing quote. */
function endOfString(json: Buffer, start: number): number {
  for (let end = json.indexOf(quote, start + 1); end !== -1; end = json.indexOf(quote, end + 1)) {
    let backslashes = 0;
    while (json[end - 1 - backslashes] === backslash) backslashes++;
    if (backslashes % 2 === 0) return end;
  }
  return json.length;
}
