/**
 * The conversation as one flat list of rows, so that a long one needs on the page only what is seen.
 * What belongs to an open fold or cluster follows its header, one level deeper.
 */
import type { ThreadItem, UserItem } from "../../../shared/threads/thread-items.ts";
import type { StepFoldGroup, ThreadUnit, ToolCluster } from "./thread-units.ts";
import { turnImagePaths } from "./turn-images.ts";

export type ThreadRow = ItemRow | ClusterRow | FoldRow | TurnEndRow;

interface RowBase {
  /**
   * Has to be unique in the list and stable between builds: React's elements, the measured heights
   * and the toggling of headers go by it.
   */
  readonly key: string;
  /** In how many open headers it lies. */
  readonly depth: number;
}

interface ItemRow extends RowBase {
  readonly kind: "item";
  readonly item: ThreadItem;
  /**
   * The place in the thread's items, not among the rows.
   */
  readonly index: number;
}

interface ClusterRow extends RowBase {
  readonly kind: "cluster";
  readonly cluster: ToolCluster;
  readonly isOpen: boolean;
}

interface FoldRow extends RowBase {
  readonly kind: "fold";
  readonly group: StepFoldGroup;
  readonly isOpen: boolean;
}

/** What a finished turn made. */
interface TurnEndRow extends RowBase {
  readonly kind: "turn-end";
  readonly message: UserItem;
  readonly images: readonly string[];
}

/**
 * The units must be built from these same items, as they refer to them by index. `isOpen` also
 * gets the indexes that a header covers, so it can decide by content and not just by key.
 */
export function buildThreadRows(
  items: readonly ThreadItem[],
  units: readonly ThreadUnit[],
  running: boolean,
  isOpen: (key: string, indexes: readonly number[]) => boolean,
): readonly ThreadRow[] {
  const rows: ThreadRow[] = [];

  // A closed header adds only itself. In an open fold a cluster lies at depth 1, and its calls, if
  // it is open too, at 2.
  const add = (unit: ThreadUnit, depth: number) => {
    if (unit.type === "item") {
      const item = items[unit.index];
      if (item) rows.push({ kind: "item", key: item.id, item, index: unit.index, depth });
      return;
    }
    if (unit.type === "cluster") {
      const { cluster } = unit;
      const key = clusterKey(items, cluster);
      const open = isOpen(key, cluster.indexes);
      rows.push({ kind: "cluster", key, cluster, isOpen: open, depth });
      if (open) for (const index of cluster.indexes) add({ type: "item", index }, depth + 1);
      return;
    }
    const { group } = unit;
    const key = foldKey(group);
    const open = isOpen(key, group.indexes);
    rows.push({ kind: "fold", key, group, isOpen: open, depth });
    if (open) for (const inner of unit.units) add(inner, depth + 1);
  };

  // Undefined for clusters, folds and places past the end, so none of these passes for a message
  // or a notice.
  const kindAt = (position: number) => {
    const unit = units[position];
    return unit?.type === "item" ? items[unit.index]?.kind : undefined;
  };
  // Stays -1 until the first message. What comes before it therefore gets no turn-end row.
  let turnStart = -1;
  for (const [position, unit] of units.entries()) {
    if (unit.type === "item" && kindAt(position) === "user") turnStart = unit.index;
    add(unit, 0);
    // The unit before the notices has already looked past them, so a turn's results are added once
    // and above its closing notices.
    if (kindAt(position) === "notice") continue;
    // Notices after the last answer are shown below the turn's results.
    let next = position + 1;
    while (kindAt(next) === "notice") next++;
    const nextUnit = units[next];
    const nextStart = nextUnit?.type === "item" ? nextUnit.index : items.length;
    // A turn ends at the next message; the last one ends when the task no longer runs. With
    // messages at 0 and 5, the first turn's pictures are sought from 1 to 4.
    const endsTurn = nextUnit ? kindAt(next) === "user" : !running;
    const end = endsTurn ? turnEnd(items, turnStart, nextStart - 1) : undefined;
    if (end) rows.push(end);
  }
  return rows;
}

/**
 * Named after its first call, so a cluster that grows at its end keeps its key and stays open.
 */
const clusterKey = (items: readonly ThreadItem[], { indexes }: ToolCluster): string =>
  `cluster-${items[indexes[0] ?? -1]?.id}`;

export const foldKey = ({ turnId }: Pick<StepFoldGroup, "turnId">): string => `fold-${turnId}`;

/**
 * Gives no row without a message, or when the turn has neither a run nor pictures. The `undone`
 * flag is part of the key: when it changes, React mounts a new row, and the height measured for
 * the old one no longer applies.
 */
function turnEnd(items: readonly ThreadItem[], start: number, last: number): TurnEndRow | undefined {
  const message = items[start];
  if (message?.kind !== "user") return undefined;
  const images = turnImagePaths(items, start + 1, last, message.run);
  if (!message.run && images.length === 0) return undefined;
  return { kind: "turn-end", key: `end-${message.id}-${message.run?.undone}`, depth: 0, message, images };
}
