import { posix } from "node:path";
import { createYielder } from "../../../shared/node/pause.ts";
import { isAbsoluteAnyPlatform } from "../../../shared/system/platform-paths.ts";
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

/** A path may hold blanks and brackets: "my app/(auth)/[id]/page.component.ts". */
const file = String.raw`(?<file>(?:[a-z]:)?[^\s:][^:]*\.\w+)`;
const place = String.raw`(?<line>\d+):(?<column>\d+)`;
const mark = "(?<mark>error|warn(?:ing)?|info|hint|[✖×⚠!ℹi])";
const reason = String.raw`(?<message>\S.*)`;

/** "a.ts(1,2): error TS1: Message" */
const inBrackets = new RegExp(
  String.raw`^(?<file>\S.*?)\((?<line>\d+),(?<column>\d+)\): ${mark} (?<code>TS\d+): ${reason}$`,
  "i",
);
/** "a.ts:1:2 - error TS1: Message" and "a.py:1: Message" */
const inOneLine = new RegExp(
  String.raw`^${file}:(?<line>\d+)(?::(?<column>\d+))?(?: - |:(?!\d)\s*)(?:(?<mark>(?:error|warning)\b:?|(?:info|note):)\s*)?(?:(?<code>TS\d+): )?${reason}$`,
  "i",
);
/** "  1:2  error  Message  rule", below the line that names the file */
const indented = new RegExp(String.raw`^\s+${place}\s+${mark}\s+${reason}$`, "i");
const lastWord = /^(?<message>.*\S)\s{2,}(?<code>[\w@/-]+)$/;
/** "a.svelte:1:2", "a.ts:1:2 lint/rule ━━━" or "a.ts format ━━━", above the line that gives the reason */
const withoutReason = new RegExp(String.raw`^${file}(?::${place})?(?: (?<code>\S+) .*━)?$`, "i");
/** "Error: Message" or "  × Message" */
const reasonAlone = new RegExp(String.raw`^\s*${mark}[:\s]\s*${reason}$`, "i");
/**
 * Runners of several packages at once begin each line with the one that it comes from: "packages/web lint: " (pnpm,
 * by folder), "web:lint: " (Turborepo) or "[0] " (concurrently).
 */
const source =
  /^(?:(?<folder>[\w@./-]+) [a-z][\w:-]*:(?: |$)|[\w@./-]+:[a-z][\w:-]*:(?: |$)|\[[\w@./:-]+\] )/;
/** Only this much of a longer line is parsed. */
const longestLine = 4_000;

type Parts = Readonly<Record<string, string | undefined>>;

/**
 * The faults in the output of any of the usual checkers. `startFolder` is where the checker ran, such as a
 * package in the folder.
 */
export async function readDiagnostics(
  output: string,
  folder: string,
  startFolder = folder,
): Promise<readonly Diagnostic[]> {
  const pause = createYielder();
  // The lines of several sources can alternate.
  const readers = new Map<string, ReturnType<typeof lineReader>>();
  const found: Diagnostic[] = [];
  for (const whole of output.split(/\r\n|\r|\n/)) {
    const line = whole.slice(0, longestLine).trimEnd();
    const from = source.exec(line);
    const prefix = from?.[0].trimEnd() ?? "";
    const readLine = readers.get(prefix) ?? lineReader();
    readers.set(prefix, readLine);
    const parts = readLine(line.slice(from?.[0].length));
    if (parts) found.push(toDiagnostic(parts, folder, posix.join(startFolder, from?.groups?.folder ?? "")));
    await pause();
  }
  return found;
}

/** Returns what a line says, together with the lines above it, about one fault. */
function lineReader(): (line: string) => Parts | undefined {
  let heading = "";
  let unexplained: Parts | undefined;
  return (line) => {
    if (line === "") return undefined;
    const explanation = unexplained && reasonAlone.exec(line)?.groups;
    if (explanation) {
      const explained = { ...unexplained, ...explanation };
      unexplained = undefined;
      return explained;
    }
    const listed = heading === "" ? undefined : indented.exec(line)?.groups;
    if (listed) return { ...listed, ...lastWord.exec(listed.message ?? "")?.groups, file: heading };

    const text = line.trim();
    const complete = (inBrackets.exec(text) ?? inOneLine.exec(text))?.groups;
    const start = complete ? undefined : withoutReason.exec(text)?.groups;
    unexplained = start?.line || start?.code ? start : undefined;
    if (complete || unexplained || /^[✖✔]/.test(text)) heading = "";
    else if (text === line) heading = line;
    return complete;
  };
}

function toDiagnostic(parts: Parts, folder: string, startFolder: string): Diagnostic {
  const { file = "", line = 1, column, mark = "error", code, message = "" } = parts;
  const path = isAbsoluteAnyPlatform(file) ? file : `${startFolder}/${file}`;
  return {
    file: posix.normalize(projectRelativePath(path, folder)),
    line: Number(line),
    ...(column !== undefined && { column: Number(column) }),
    severity: /^(?:error|[✖×])/i.test(mark) ? "error" : "warning",
    ...(code !== undefined && { code }),
    message: message.trim(),
  };
}
