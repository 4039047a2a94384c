import { createYielder } from "../../../shared/node/pause.ts";
import { projectRelativePath } from "./project-relative-path.ts";

/** One fault that a type checker or linter reports. */
export interface Diagnostic {
  /** Relative to the working folder. */
  readonly file: string;
  readonly line: number;
  readonly column?: number;
  readonly severity: "error" | "warning";
  /** Such as "TS2304" or a linter's rule. */
  readonly code?: string;
  readonly message: string;
}

const severity = "(?<severity>error|warning)";
/** "a.ts(1,2): error TS1: …" and "a.ts:1:2 - error TS1: …". A path may hold brackets: "app/(auth)/a.ts". */
const typeChecker = [
  new RegExp(
    String.raw`^(?<file>\S.*?)\((?<line>\d+),(?<column>\d+)\): ${severity} (?<code>TS\d+): (?<message>.*)$`,
    "i",
  ),
  new RegExp(
    String.raw`^(?<file>[^\s:](?:[^:]|:\\)*):(?<line>\d+):(?<column>\d+) - ${severity} (?<code>TS\d+): (?<message>.*)$`,
    "i",
  ),
];
/** Below the line of its file: "  1:2  error  Message  rule" */
const indented = new RegExp(
  String.raw`^\s+(?<line>\d+):(?<column>\d+)\s+${severity}\b\s*(?<message>.*)$`,
  "i",
);
const lastWord = /^(?<message>.*\S)\s{2,}(?<code>[\w@/-]+)$/;
/** "a.py:1:2: Message" */
const general = new RegExp(
  String.raw`^(?!https?:\/\/)(?<file>(?:[a-z]:)?[\w./\\-]+\.\w+):(?<line>\d+)(?::(?<column>\d+))?:\s*(?:${severity}\b:?)?\s*(?<message>.*)$`,
  "i",
);
const fileHeading = /^\S*\.(?:tsx?|[mc]?jsx?|vue|svelte|py|rs|go|s?css|json)$/;
/** Only this much of a longer line is parsed. */
const longestLine = 4_000;

/** The faults in the output of any of the usual checkers. */
export async function readDiagnostics(output: string, folder: string): Promise<readonly Diagnostic[]> {
  const pause = createYielder();
  const readLine = lineReader(folder);
  const found: Diagnostic[] = [];
  for (const line of output.split(/\r\n|\r|\n/)) {
    const diagnostic = readLine(line);
    if (diagnostic) found.push(diagnostic);
    await pause();
  }
  return found;
}

/** A line may belong to the file that an earlier one has named. */
function lineReader(folder: string): (line: string) => Diagnostic | undefined {
  let heading = "";
  return (fullLine) => {
    const text = withoutColours(fullLine).slice(0, longestLine).trimEnd();
    // A folder's name may hold blanks, which none of the patterns expects in a path.
    const isInFolder = text.startsWith(folder) && /[\\/]/.test(text.charAt(folder.length));
    const line = isInFolder ? text.slice(folder.length + 1) : text;
    if (line === "") return undefined;
    const read = (match: RegExpExecArray | undefined | null, file?: string) =>
      match?.groups && toDiagnostic(match.groups, folder, file);

    const typed = read(typeChecker.map((pattern) => pattern.exec(line.trim())).find(Boolean));
    if (typed) {
      heading = "";
      return typed;
    }
    const listed = heading === "" ? undefined : read(indented.exec(line), heading);
    if (listed) return listed;
    const other = read(general.exec(line.trim()));
    if (other) heading = "";
    else if (fileHeading.test(line)) heading = line;
    else if (/^\s*[✖✔]/.test(line)) heading = "";
    return other;
  };
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: terminals are told of colours with them
const withoutColours = (text: string): string => text.replace(/\x1b\[[\d;]*m/g, "");

function toDiagnostic(
  groups: Readonly<Record<string, string | undefined>>,
  folder: string,
  heading?: string,
): Diagnostic {
  const { message = "", column } = groups;
  const named = heading === undefined ? undefined : lastWord.exec(message)?.groups;
  const code = groups.code ?? named?.code;
  return {
    file: projectRelativePath(heading ?? groups.file ?? "", folder),
    line: Number(groups.line),
    ...(column !== undefined && { column: Number(column) }),
    severity: groups.severity?.toLowerCase() === "warning" ? "warning" : "error",
    ...(code !== undefined && { code }),
    message: (named?.message ?? message).trim(),
  };
}
