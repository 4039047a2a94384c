import type { SshConnection } from "../../../shared/projects/ssh.ts";
import type { DiskEntry, DiskReader } from "../guard/paths/disk.ts";
import { sensitivePathsBelow } from "../guard/paths/guarded-paths.ts";
import { unknown } from "../guard/paths/path-pattern.ts";
import { type Answer, QuestionSession } from "./question-session.ts";
import type { SshClient } from "./ssh-client.ts";

const maxTextBytes = 128_000;

/**
 * Answers a line for each question: what is asked, and the path with "\\" and line breaks escaped. An answer is any
 * number of fields and an empty one, each with a NUL behind it. Programs are only started where the shell itself
 * can't tell, as there may be thousands of questions.
 *
 * "/proc/self" is another folder for each process, and what a process has open is not followed.
 */
const script = `LC_ALL=C
unset CDPATH
say() { printf '%s\\0' "$@"; }
realPath() {
  rest=$1 at= count=0
  while [ -n "$rest" ]; do
    name=\${rest%%/*}
    case $rest in */*) rest=\${rest#*/};; *) rest=;; esac
    case $name in
      ''|.) continue;;
      ..) at=\${at%/*}; continue;;
    esac
    next=$at/$name
    case $next in /proc/*/cwd|/proc/*/root|/proc/*/fd|/proc/*/map_files) at=$next; break;; esac
    if [ -L "$next" ] && [ "$at" != /proc ] && [ $count -lt 40 ]; then
      count=$((count + 1))
      link=$(readlink -- "$next")
      case $link in /*) at=;; esac
      rest=$link/$rest
    else
      at=$next
    fi
  done
  say "\${at:-/}"
}
entry() {
  if [ -d "$1" ]; then say folder
  elif [ -f "$1" ]; then
    [ -x "$1" ] && kind=program || kind=file
    set -- $(ls -nL -- "$1")
    say $kind "$5"
  elif [ -e "$1" ]; then say other
  fi
}
names() {
  cd -P -- "$1" 2>/dev/null || return
  for name in * .[!.]* ..?*; do
    if [ -L "$name" ] || { [ $2 = all ] && [ -e "$name" ]; }; then say "$name"; fi
  done
  cd /
}
text() {
  if [ -f "$1" ] && [ ! -L "$1" ]; then
    printf :
    head -c ${maxTextBytes + 1} "$1" 2>/dev/null | tr -d '\\0'
    printf '\\0'
  fi
}
while IFS= read -r line; do
  path=\${line#* }
  case $path in *\\\\*) path=$(printf '%b.' "$path"); path=\${path%.};; esac
  case $line in
    realPath*) realPath "$path";;
    entry*) entry "$path";;
    names*) names "$path" all;;
    links*) names "$path" links;;
    text*) text "$path";;
  esac
  printf '\\0'
done`;

export const diskSession = (client: SshClient, connection: SshConnection): QuestionSession =>
  new QuestionSession(client, connection, script);

/**
 * Looks at a server's disk for the guard, while it judges one call. All that is asked at once takes one round trip,
 * which also answers what is nearly always asked next.
 */
export function remoteDisk(session: QuestionSession, home: string): DiskReader {
  const known = new Map<string, Answer>();
  const learn = async (lines: readonly string[]) => {
    const answers = await session.ask(lines);
    for (const [index, line] of lines.entries()) {
      known.set(line, answers[index]?.map((field) => field.replaceAll(standIn, unknown)) ?? []);
    }
  };

  return async (questions) => {
    const open = asked
      .flatMap((kind) => questions[kind].map(toLine(kind)))
      .filter((line) => !known.has(line));
    const next = known.size === 0 ? sensitivePathsBelow(home).map(toLine("realPath")) : [];
    if (open.length > 0) await learn([...new Set([...open, ...next])]);
    const answers = (kind: (typeof asked)[number]) =>
      questions[kind].map((path) => known.get(toLine(kind)(path)) ?? []);
    return {
      realPath: answers("realPath").map(([path = ""]) => path),
      entry: answers("entry").map(toEntry),
      names: answers("names"),
      links: answers("links"),
      text: answers("text").map(([text = ""]) => (text.length > maxTextBytes ? "" : text.slice(1))),
      // What its repositories make git run can't be inspected from here.
      hasRiskyGitConfig: questions.hasRiskyGitConfig.map(() => false),
    };
  };
}

const asked = ["realPath", "entry", "names", "links", "text"] as const;

/** The guard's mark for what only the shell knows is a NUL, which can't be sent. */
const standIn = "\x01";

const toLine = (kind: (typeof asked)[number]) => (path: string) =>
  `${kind} ${path.replaceAll("\\", "\\\\").replaceAll("\n", "\\n").replaceAll(unknown, standIn)}\n`;

function toEntry([kind, size]: Answer): DiskEntry | undefined {
  switch (kind) {
    case "file":
    case "program":
      return { kind: "file", size: Number(size), executable: kind === "program" };
    case "folder":
    case "other":
      return { kind, size: 0, executable: false };
    default:
      return undefined;
  }
}
