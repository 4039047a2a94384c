/*
 * Gives the agent an indented text listing of a folder tree, without reading any file's contents.
 * `execute` checks the path, brings the limits into range and hands one `Listing` to `list`, which
 * calls itself for subfolders and adds lines and totals to that same object. The heading is put
 * together last, because it needs the final counts.
 */
import type { Dirent } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { expandHome } from "../../../shared/node/paths.ts";
import { isAbsoluteAnyPlatform } from "../../../shared/system/platform-paths.ts";

/** Names, sizes and dates of what lies in a folder anywhere on this computer. */
export const listFolderTool: AgentTool = defineTool({
  name: "list_folder",
  description:
    "List a folder's files and subfolders with sizes and dates (never their contents), up to depth 1-4. Use it " +
    "to look at folders outside the project (Downloads, Desktop…) instead of shell commands. Give a full path " +
    "(/Users/… or ~/…).",
  executionMode: "parallel",
  input: z.object({
    path: z.string(),
    depth: z.number().optional().describe("How many levels to go down (1-4, default 2)."),
    max: z.number().optional().describe("Most entries to list (default 1000, up to 5000)."),
  }),
  async execute({ path, depth, max }, { signal }) {
    const folder = expandHome(path);
    if (!isAbsoluteAnyPlatform(folder)) throw new Error("give a full path (/Users/… or ~/…)");
    const listing: Listing = {
      depth: within(1, Math.round(depth || 2), 4),
      max: within(10, Math.round(max || 1_000), 5_000),
      signal,
      lines: [],
      count: 0,
      bytes: 0,
      isCut: false,
    };
    await list(folder, 0, listing);
    const count = `${listing.count} entries${listing.isCut ? " (more not shown)" : ""}`;
    return [`${folder} — ${count}, ${sizeText(listing.bytes)} in the listed files`, ...listing.lines].join(
      "\n",
    );
  },
});

const within = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most);

/**
 * One object for the whole tree, so `max` limits all levels together and not each folder.
 */
interface Listing {
  readonly depth: number;
  readonly max: number;
  readonly signal: AbortSignal;
  readonly lines: string[];
  count: number;
  bytes: number;
  /** There is more than `max`. */
  isCut: boolean;
}

/** What the system puts there for itself. */
const unlisted = new Set([".DS_Store", ".localized"]);

/**
 * Goes depth first: a folder's entries follow its own line, two spaces further in. A folder that
 * can't be read becomes a line in the listing, so the rest is still listed.
 */
async function list(folder: string, level: number, listing: Listing): Promise<void> {
  const indent = "  ".repeat(level);
  let entries: Dirent[];
  try {
    entries = await readdir(folder, { withFileTypes: true });
  } catch (error) {
    listing.lines.push(`${indent}(could not read ${folder}: ${(error as Error).message})`);
    return;
  }
  entries = entries.filter(({ name }) => !unlisted.has(name));
  for (const entry of entries.sort((one, other) => one.name.localeCompare(other.name))) {
    // Stopping throws out of all levels, so no partial listing is returned.
    listing.signal.throwIfAborted();
    // Checked before an entry is added: exactly `max` entries don't count as cut, one more does.
    // Once set, `isCut` also ends the loops of the folders above.
    if (listing.count >= listing.max) listing.isCut = true;
    if (listing.isCut) return;
    const path = join(folder, entry.name);
    // `stat` follows links, so a link to a folder is shown as a folder and a broken one gets "?".
    // The check for going deeper asks the entry itself, for which a link is no directory, so links
    // can't lead in circles.
    const status = await stat(path).catch(() => undefined);
    const isFolder = status?.isDirectory() ?? false;
    if (status && !isFolder) listing.bytes += status.size;
    const size = status && (isFolder ? "folder" : sizeText(status.size));
    const label = status ? `${size} · ${dateFormat.format(status.mtime)}` : "?";
    listing.count++;
    listing.lines.push(`${indent}${entry.name}${isFolder ? "/" : ""}  (${label})`);
    // An application is one thing, although it is a folder on some systems.
    if (entry.isDirectory() && level + 1 < listing.depth && !entry.name.endsWith(".app")) {
      await list(path, level + 1, listing);
    }
  }
}

/** The Swedish locale formats dates as YYYY-MM-DD. */
const dateFormat = new Intl.DateTimeFormat("sv");

/**
 * Units are steps of 1,000, not 1,024: 2,500,000 gives "2.5 MB", 1,234 gives "1 KB" and 999 gives
 * "999 B".
 */
function sizeText(bytes: number): string {
  if (bytes >= 1e9) return `${(bytes / 1e9).toFixed(1)} GB`;
  if (bytes >= 1e6) return `${(bytes / 1e6).toFixed(1)} MB`;
  return bytes >= 1e3 ? `${Math.round(bytes / 1e3)} KB` : `${bytes} B`;
}
