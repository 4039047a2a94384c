import { toNames } from "./file-names.ts";
import { runGit, runGitChecked } from "./run-git.ts";

/** A file that git itself has rewritten, such as by a checkout, a merge or a pull. */
export interface MovedFile {
  /** Its blobs in the commits that were checked out before and after; undefined where there was no such file. */
  readonly from: string | undefined;
  readonly to: string | undefined;
  /** Commits of that time have changed it as well. */
  readonly isMixed: boolean;
}

const mostMoves = 2_000;
/** These commits hold what was changed in the folder; all other moves change the folder. */
const isPlainCommit = (action: string) => /^commit(?: \((?:initial|amend)\))?:/.test(action);

/** Returns what has changed in the folder since then only because another commit was checked out. */
export async function findMovedFiles(folder: string, since: number): Promise<ReadonlyMap<string, MovedFile>> {
  const moves = await readMoves(folder);
  const count = moves.findIndex(({ at }) => at < Math.floor(since / 1000));
  const recent = moves.slice(0, count < 0 ? moves.length : count);
  const latest = recent[0]?.commit;
  if (latest === undefined) return new Map();

  const commitBefore = (index: number): string => {
    const { commit = latest, action = "" } = moves[index] ?? {};
    const earlier = moves[index + 1]?.commit;
    if (earlier || !isPlainCommit(action)) return earlier ?? commit;
    const emptyTree = latest.length > 40 ? emptySha256Tree : emptySha1Tree;
    // Git forgets moves after some months.
    return action.startsWith("commit (initial)") ? emptyTree : `${commit}^`;
  };
  const files = await compare(folder, commitBefore(recent.length - 1), latest);
  if (files.size === 0) return files;
  /** Where the commits of that time lead, if nothing else has touched the file in between. */
  const committed = new Map<string, MovedFile>();
  for (const [index, { commit, action }] of [...recent.entries()].reverse()) {
    if (!isPlainCommit(action)) continue;
    for (const [name, { from, to }] of await compare(folder, commitBefore(index), commit)) {
      const known = committed.get(name) ?? { from, to: from, isMixed: files.get(name)?.from !== from };
      committed.set(name, { from: known.from, to, isMixed: known.isMixed || known.to !== from });
    }
  }
  return new Map(
    [...files].flatMap(([name, file]) => {
      const own = committed.get(name);
      if (!own) return [[name, file]];
      const isOnlyCommitted = !own.isMixed && own.to === file.to;
      return isOnlyCommitted ? [] : [[name, { ...file, isMixed: true }]];
    }),
  );
}

const emptySha1Tree = "4b825dc642cb6eb9a060e54bf8d69288fbee4904";
const emptySha256Tree = "6ef19b41225c5369f1c104d45d8d85efa9b057b53b14b4b9b939dd74decc5321";

/** Every commit that was checked out here, the latest first, with the time in seconds. */
async function readMoves(folder: string) {
  const format = ["--walk-reflogs", "--no-show-signature", "--date=unix", "--format=%H%x00%gd%x00%gs"];
  const { code, stdout } = await runGit(folder, ["log", `--max-count=${mostMoves}`, ...format, "HEAD", "--"]);
  if (code !== 0) return [];
  const lines = stdout.toString().split("\n").filter(Boolean);
  return lines.map((line) => {
    const [commit = "", selector = "", action = ""] = line.split("\0");
    return { commit, at: Number(/\d+(?=\}$)/.exec(selector)?.[0]), action };
  });
}

/** By name, relative to the folder. */
async function compare(folder: string, from: string, to: string): Promise<Map<string, MovedFile>> {
  const args = ["diff-tree", "-r", "-z", "--raw", "--no-renames", "--relative", from, to, "--"];
  const fields = toNames(await runGitChecked(folder, args));
  const files = new Map<string, MovedFile>();
  for (let at = 0; at < fields.length; at += 2) {
    const [, , fromId = "", toId = ""] = fields[at]?.split(" ") ?? [];
    const idOf = (id: string) => (/^0+$/.test(id) ? undefined : id);
    files.set(fields[at + 1] ?? "", { from: idOf(fromId), to: idOf(toId), isMixed: false });
  }
  return files;
}
