/*
 * Collects the pictures to show for one turn, from two sources: the tool calls in a range of
 * items, and the files that the run's record lists. The paths found for a call are cached per
 * item, then both sources are merged, reduced to one path per file name and cut to the last few.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { patchHeaders } from "../../../shared/threads/patch-text.ts";
import type { RunRecord, ThreadItem, ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools, editTools } from "../../../shared/threads/tool-names.ts";
import { commandImagePaths } from "../tools/command-images.ts";
import { baseName, isImagePath } from "../tools/paths.ts";
import { patchTextOf } from "./classify-tool-step.ts";

const mostImages = 6;
/**
 * Keyed by the item object, so an entry goes when its item does. A call that is still running
 * caches an empty list, so a finished call has to arrive as a new object for its pictures to
 * appear.
 */
const knownPaths = new WeakMap<ToolItem, readonly string[]>();

/** The pictures that one call made. */
function createdImagePaths(item: ToolItem): readonly string[] {
  const known = knownPaths.get(item);
  if (known) return known;
  const paths = findCreatedImages(item);
  knownPaths.set(item, paths);
  return paths;
}

function findCreatedImages(item: ToolItem): readonly string[] {
  const { toolName, status, input } = item;
  if (commandTools.has(toolName)) return commandImagePaths(item);
  if (!editTools.has(toolName) || status !== "done") return [];
  const patched = patchHeaders(patchTextOf(item))
    .filter(({ action }) => action === "Add" || action === "Update")
    .map(({ path }) => path);
  const written = isRecord(input) && typeof input.path === "string" ? [input.path] : [];
  return [...patched, ...written].filter(isImagePath);
}

/** The latest pictures of a turn, each file name once. */
export function turnImagePaths(
  items: readonly ThreadItem[],
  from: number,
  to: number,
  run?: RunRecord,
): readonly string[] {
  const paths: string[] = [];
  for (let index = from; index <= to; index++) {
    const item = items[index];
    if (item?.kind === "tool") paths.push(...createdImagePaths(item));
  }
  // The files of an undone run no longer count, and neither do deleted ones.
  if (run && !run.undone) {
    paths.push(
      ...run.files.filter(({ status, path }) => status !== "D" && isImagePath(path)).map(({ path }) => path),
    );
  }
  const byName = new Map<string, string>();
  for (const path of paths) {
    const plain = path.replace(/^\.\//, "");
    // The first path with a name wins and keeps its place: `./out/a.png`, `b.png`, `old/a.png`
    // become `out/a.png`, `b.png`.
    if (!byName.has(baseName(plain))) byName.set(baseName(plain), plain);
  }
  return [...byName.values()].slice(-mostImages);
}
