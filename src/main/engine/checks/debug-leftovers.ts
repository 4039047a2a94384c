import { createYielder } from "../../../shared/node/pause.ts";

export interface DebugLeftover {
  readonly file: string;
  readonly line: number;
  /** The line itself. */
  readonly snippet: string;
}

const maxFound = 20;
const longestSnippet = 120;

const debugTag = /\[(?:TAVRINO_|ORVANE_)?DEBUG\]/i;
const debugWord = /\bTEMP_(?:DEBUG|LOG)\b/i;
/** Tracing that nobody leaves in code on purpose. */
const tracing: readonly RegExp[] = [
  debugTag,
  debugWord,
  /\bdebugger\b\s*;?/,
  /TODO:\s*remove\s+debug/i,
  /\bconsole\.(?:log|debug|trace)\s*\(/,
  /\bdbg!\s*\(/,
  // "Temperature" and "Debugging" are ordinary output.
  /\b(?:[Pp]rint|fmt\.Println)\s*\(\s*["'](?:DEBUG|TEMP)\b/,
];

/** Finds added lines of a unified diff that look like leftover debugging code. */
export async function findDebugLeftovers(diff: string): Promise<readonly DebugLeftover[]> {
  const pause = createYielder();
  const found: DebugLeftover[] = [];
  let file = "";
  let line = 0;
  for (const text of linesOf(diff)) {
    await pause();
    if (text.startsWith("+++ b/")) {
      file = text.slice("+++ b/".length).trim();
    } else if (text.startsWith("@@ ")) {
      line = Number(/\+(\d+)/.exec(text)?.[1] ?? 1);
    } else if (text.startsWith("+") && !text.startsWith("+++")) {
      const snippet = text.slice(1, 4_000).trim();
      if (file && isTracing(snippet)) found.push({ file, line, snippet: snippet.slice(0, longestSnippet) });
      line++;
    } else if (!text.startsWith("-") && line > 0) {
      line++;
    }
    if (found.length === maxFound) break;
  }
  return found;
}

/** One after another: a diff can have a million lines. */
function* linesOf(text: string): Generator<string> {
  for (let start = 0; start < text.length; ) {
    const end = text.indexOf("\n", start);
    yield text.slice(start, end < 0 ? undefined : end);
    start = end < 0 ? text.length : end + 1;
  }
}

function isTracing(line: string): boolean {
  const isComment = /^(?:\/\/|#|\*)/.test(line);
  return (isComment ? [debugTag, debugWord] : tracing).some((pattern) => pattern.test(line));
}
