/**
 * What the thread view lays out instead of single items: the steps of a finished turn fold under one
 * header, and finished tool calls that follow each other become one line.
 */
import type { ThreadItem, ToolItem, UserItem } from "../../../shared/threads/thread-items.ts";
import { classifyToolStep, diffLineCounts, type StepClass } from "./classify-tool-step.ts";

export type ThreadUnit = SingleUnit | FoldUnit;
type SingleUnit = ItemUnit | ClusterUnit;

interface ItemUnit {
  readonly type: "item";
  readonly index: number;
}

interface ClusterUnit {
  readonly type: "cluster";
  readonly cluster: ToolCluster;
}

interface FoldUnit {
  readonly type: "fold";
  readonly group: StepFoldGroup;
  readonly units: readonly SingleUnit[];
}

export interface StepFoldGroup {
  /** The id of the turn's message. */
  readonly turnId: string;
  /** In ascending order, with gaps where something stays outside the fold. */
  readonly indexes: readonly number[];
  readonly steps: number;
  readonly errors: number;
  readonly durationMs: number | null;
}

export interface ToolCluster {
  readonly parts: readonly ClusterPart[];
  readonly indexes: readonly number[];
  readonly errors: number;
  readonly added: number;
  readonly removed: number;
}

export interface ClusterPart extends StepClass {
  readonly count: number;
}

type Items = readonly ThreadItem[];

/** Turns are laid out one by one: what belongs to one never joins what belongs to the next. */
export function buildThreadUnits(items: Items, running: boolean): readonly ThreadUnit[] {
  const units: ThreadUnit[] = [];
  let start = 0;
  for (let end = 1; end <= items.length; end++) {
    if (end < items.length && items[end]?.kind !== "user") continue;
    const isInProgress = running && end === items.length;
    units.push(...unitsOfTurn(items, start, end, isInProgress));
    start = end;
  }
  return units;
}

interface KnownTurn {
  readonly start: number;
  readonly items: Items;
  readonly isInProgress: boolean;
  readonly units: readonly ThreadUnit[];
}

/** Cached: a task is laid out at each push, which usually changes only its last turn. */
const knownTurns = new WeakMap<ThreadItem, KnownTurn>();

function unitsOfTurn(items: Items, start: number, end: number, isInProgress: boolean): readonly ThreadUnit[] {
  const first = items[start];
  if (!first) return [];
  const known = knownTurns.get(first);
  const isKnown =
    known?.start === start &&
    known.isInProgress === isInProgress &&
    known.items.length === end - start &&
    known.items.every((item, index) => item === items[start + index]);
  if (isKnown) return known.units;
  const units = layOutTurn(items, start, end, isInProgress);
  knownTurns.set(first, { start, items: items.slice(start, end), isInProgress, units });
  return units;
}

/** The turn in progress never folds, nor does what comes before the first message. */
function layOutTurn(items: Items, start: number, end: number, isInProgress: boolean): readonly ThreadUnit[] {
  const canFold = !isInProgress && items[start]?.kind === "user";
  const group = canFold ? foldOfTurn(items, start, end) : undefined;
  const indexes = Array.from({ length: end - start }, (_, index) => start + index);
  if (!group) return clusterToolRuns(items, indexes);
  const [first = end] = group.indexes;
  const folded = new Set(group.indexes);
  return [
    ...clusterToolRuns(items, indexes.slice(0, first - start)),
    { type: "fold", group, units: clusterToolRuns(items, group.indexes) },
    ...clusterToolRuns(
      items,
      indexes.slice(first - start).filter((index) => !folded.has(index)),
    ),
  ];
}

function foldOfTurn(items: Items, start: number, end: number): StepFoldGroup | undefined {
  const message = items[start] as UserItem;
  let answer = end - 1;
  while (answer > start && !isAnswer(items[answer])) answer--;
  const hasAnswer = answer > start;
  // Trailing notices, such as that the budget is used up, are not folded as steps.
  let lastStep = end - 1;
  while (items[lastStep]?.kind === "notice") lastStep--;
  const failedHooks = latestHookFailures(items, start, end);
  const indexes: number[] = [];
  const tools: ToolItem[] = [];
  for (let index = start + 1; index <= lastStep; index++) {
    const item = items[index];
    if (!item) continue;
    const isEarlierText = item.kind === "assistant" && (!hasAnswer || index < answer);
    if ((!isEarlierText && !isFoldableStep(item)) || failedHooks.has(index)) continue;
    indexes.push(index);
    if (item.kind === "tool") tools.push(item);
  }
  if (tools.length === 0 || (tools.length === 1 && indexes.length < 3)) return undefined;
  return {
    turnId: message.id,
    indexes,
    steps: tools.length,
    errors: tools.filter(({ status }) => status === "error").length,
    durationMs: durationOf(message),
  };
}

/** A hook that fails after each of many edits is one warning, not many. */
function latestHookFailures(items: Items, start: number, end: number): ReadonlySet<number> {
  const latest = new Map<string, number>();
  for (let index = start; index < end; index++) {
    const item = items[index];
    if (item?.kind === "hook" && !item.ok) latest.set(`${item.event} ${item.command}`, index);
  }
  return new Set(latest.values());
}

const isAnswer = (item: ThreadItem | undefined) => item?.kind === "assistant" && item.text.trim() !== "";

const durationOf = ({ at, endedAt }: UserItem): number | null =>
  at !== undefined && endedAt !== undefined && endedAt >= at ? endedAt - at : null;

function isFoldableStep(item: ThreadItem): boolean {
  switch (item.kind) {
    case "tool":
      return item.status !== "awaiting";
    case "notice":
      return item.tone !== "error";
    default:
      return item.kind === "reasoning" || item.kind === "hook";
  }
}

const isFinishedToolCall = (item: ThreadItem | undefined): item is ToolItem =>
  item?.kind === "tool" && item.status !== "awaiting" && item.status !== "running";

/** Calls join only when nothing stands between them in the thread itself. */
function clusterToolRuns(items: Items, indexes: readonly number[]): readonly SingleUnit[] {
  const units: SingleUnit[] = [];
  let run: number[] = [];
  const closeRun = () => {
    if (run.length > 1) units.push({ type: "cluster", cluster: buildCluster(items, run) });
    else units.push(...run.map((index) => ({ type: "item", index }) as const));
    run = [];
  };
  for (const index of indexes) {
    if (run.length > 0 && run.at(-1) !== index - 1) closeRun();
    if (isFinishedToolCall(items[index])) {
      run.push(index);
    } else {
      closeRun();
      units.push({ type: "item", index });
    }
  }
  closeRun();
  return units;
}

function buildCluster(items: Items, indexes: readonly number[]): ToolCluster {
  const parts: ClusterPart[] = [];
  let [errors, added, removed] = [0, 0, 0];
  for (const index of indexes) {
    const item = items[index] as ToolItem;
    const step = stepOf(item);
    const known = parts.findIndex(({ kind, app }) => kind === step.kind && app === step.app);
    const part = parts[known];
    if (part) {
      const { file, ...rest } = part;
      const isSameFile = file !== undefined && file === step.file;
      parts[known] = { ...rest, count: part.count + 1, ...(isSameFile && { file }) };
    } else {
      const { kind, app, file } = step;
      parts.push({ kind, count: 1, ...(app !== undefined && { app }), ...(file !== undefined && { file }) });
    }
    if (item.status === "error") errors++;
    added += step.added;
    removed += step.removed;
  }
  return { parts, indexes, errors, added, removed };
}

type Step = StepClass & ReturnType<typeof diffLineCounts>;

/** Patches are long, and the units are built at every change of a thread. */
const knownSteps = new WeakMap<ToolItem, Step>();

function stepOf(item: ToolItem): Step {
  const known = knownSteps.get(item);
  if (known) return known;
  const step = { ...classifyToolStep(item), ...diffLineCounts(item) };
  knownSteps.set(item, step);
  return step;
}
