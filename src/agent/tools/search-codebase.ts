/*
 * Searches the text of a project's files, or lists files by name when there are no queries. A call
 * first settles on one place inside the project, then runs a search process for each query at the
 * same time. Ripgrep does the search, or grep where ripgrep is missing, and parseMatches and
 * showMatches turn the raw output into the answer. A query that is not a valid expression is tried
 * once more as plain text.
 */
import { relative, resolve } from "node:path";
import { z } from "zod";
import { errorCode } from "../../shared/errors.ts";
import { exists } from "../../shared/node/exists.ts";
import { expandHome, isInside, realPathAllowingMissing } from "../../shared/node/paths.ts";
import { type ChildResult, runChild } from "../../shared/node/run-child.ts";
import { withQueries } from "../../shared/threads/tool-input.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool } from "../tool.ts";
import { defineTool } from "./define-tool.ts";
import { findFiles } from "./find-files.ts";
import { joinAnswers } from "./join-answers.ts";
import { parseMatches, showMatches } from "./search-results.ts";

/**
 * A search that is cut off for its size or time still shows what it found, marked as incomplete.
 */
const maxOutputBytes = 4 * 1024 * 1024;
const maxListedFiles = 500;
const timeoutMs = 60_000;

const input = z.object({
  queries: z
    .array(z.string().min(1))
    .max(20)
    .default([])
    .describe("Regular expressions to search for, each answered on its own."),
  path: z.string().min(1).optional().describe("Search only in this folder or file of the project."),
  glob: z
    .string()
    .min(1)
    .optional()
    .describe('Search only files like this, such as "*.ts" or "src/**/*.css".'),
  context: z.int().min(0).max(20).optional().describe("Lines to show before and after each match."),
});

export function searchCodebaseTool(cwd: string): AgentTool {
  return defineTool({
    name: toolNames.searchCodebase,
    description:
      `Searches the text of the project's files in ${cwd} with ripgrep, or finds files by name. Answers lines ` +
      "of path:line:text. Queries are regular expressions; one without capital letters also matches capitals. " +
      "With glob and no queries, it lists the files that match. Files that git ignores are searched only when " +
      "path names them or their folder.",
    input,
    executionMode: "parallel",
    normalize: withQueries,
    async execute({ queries, context = 0, ...files }, { signal }) {
      const { path, glob } = withoutCatchAll(files.path ?? ".", files.glob);
      const root = await realPathAllowingMissing(cwd);
      // Searching needs no permission, so it must not lead out of the project.
      const target = await realPathAllowingMissing(resolve(cwd, expandHome(path)));
      if (!isInside(root, target)) throw new Error(`${path} lies outside the project. Use a command there.`);
      if (!(await exists(target))) throw new Error(`${path} does not exist.`);
      // For the project folder itself relative gives an empty string, which is no usable path for
      // the search programs.
      const place = relative(root, target) || ".";
      if (queries.length === 0) {
        if (!files.glob) throw new Error("Give queries to search for, or a glob to list files.");
        return listFiles(root, place, glob, signal);
      }
      const answers = await Promise.all(
        queries.map((query) => searchText({ root, place, query, glob, context, signal })),
      );
      return joinAnswers(queries, answers);
    },
  });
}

/** To ripgrep, a glob that matches every file also means those that git ignores, which nobody wants. */
function withoutCatchAll(path: string, glob: string | undefined): { path: string; glob?: string } {
  const catchAll = glob === "*" ? [] : /^(?:([^*?[{]+)\/)?\*\*(?:\/\*)?$/.exec(glob ?? "");
  return catchAll || !glob ? { path: catchAll?.[1] ?? path } : { path, glob };
}

async function listFiles(
  root: string,
  place: string,
  glob: string | undefined,
  signal: AbortSignal,
): Promise<string> {
  const files = await findFiles(root, place, glob, signal);
  if (files.length === 0) return "No files match.";
  // Of 620 files, 500 are listed and the note says that 120 more match; with 500 or fewer this is
  // not above 0 and the note is left out.
  const rest = files.length - maxListedFiles;
  // A leading "./" marks each line as a path, also one without an ending.
  const lines = files.slice(0, maxListedFiles).map((file) => `./${file}`);
  return lines.join("\n") + (rest > 0 ? `\n\n[${rest} more files match. Narrow the glob.]` : "");
}

interface Search {
  readonly root: string;
  readonly place: string;
  readonly query: string;
  readonly glob: string | undefined;
  readonly context: number;
  readonly signal: AbortSignal;
  /**
   * Set only for the second try, which also keeps a query from being tried a third time.
   */
  readonly isPlainText?: boolean;
}

/**
 * Judges a search by its output and not by an exit code: matches come first, then the time limit,
 * then complaints on stderr. Without any of these the answer is "No matches."
 */
async function searchText(search: Search): Promise<string> {
  const result = await runSearch(search);
  // A stopped search may leave partial output, which must not pass for an answer.
  search.signal.throwIfAborted();
  const matches = parseMatches(result.stdout.toString());
  // Matches are shown even if the search was cut short; the second argument then makes the answer
  // say that there are more.
  if (matches.length > 0) return showMatches(matches, result.ended === "exit");
  if (result.ended === "timeout") throw new Error("The search took too long. Narrow it with path or glob.");
  const complaint = result.stderr.toString();
  if (!complaint) return "No matches.";
  if (search.isPlainText) throw new Error(complaint.trim());
  // Takes the text after "error: " where a line begins with it, such as "unclosed group", and
  // otherwise the whole complaint.
  const reason = /^error: (.*)/m.exec(complaint)?.[1] ?? complaint.trim();
  const asText = await searchText({ ...search, isPlainText: true });
  return `[Not a valid regular expression (${reason}), so it was searched for as plain text.]\n\n${asText}`;
}

async function runSearch(search: Search): Promise<ChildResult> {
  const options = { cwd: search.root, signal: search.signal, timeoutMs, maxBytes: maxOutputBytes };
  try {
    return await runChild("rg", ripgrepArguments(search), options);
  } catch (error) {
    // ENOENT means here that there is no rg to start, since the folder to search has already been
    // found to exist. Other errors are passed on and not hidden by a second search.
    if (errorCode(error) !== "ENOENT") throw error;
  }
  return runChild("grep", grepArguments(search), options);
}

function ripgrepArguments({ place, query, glob, context, isPlainText }: Omit<Search, "root" | "signal">) {
  // --null ends the path with a NUL, by which parseMatches finds it even if the path contains a
  // colon. --no-require-git applies .gitignore outside a repository too, and --hidden lets folders
  // such as .github be searched, which is why .git is excluded by name. The auto engine allows
  // look-behind, and -e keeps a query like "--files" from being read as an option.
  return [
    ..."--no-config --no-messages --line-number --with-filename --no-heading --null --color never".split(" "),
    ..."--smart-case --hidden --no-require-git --path-separator / --max-columns 400 --max-columns-preview".split(
      " ",
    ),
    ...(isPlainText ? ["--fixed-strings"] : ["--engine", "auto"]),
    // A search across lines costs more, so it is asked for only where the pattern has a line break.
    ...(/\n|\\n/.test(query) ? ["--multiline"] : []),
    ...(context > 0 ? ["--context", String(context)] : []),
    ...["--glob", "!.git"],
    ...(glob ? ["--glob", glob] : []),
    ...["-e", query, "--", place === "." ? "./" : place],
  ];
}

/** For a computer without ripgrep: slower, and without regard to what git ignores. */
function grepArguments({ place, query, glob, context, isPlainText }: Search): readonly string[] {
  // -i stands in for ripgrep's smart case: "total" also finds "Total", while "Total" is searched
  // for as written. The path again ends with a NUL, so parseMatches reads both outputs alike.
  return [
    ..."-rnIH --null --exclude-dir=.git --exclude-dir=node_modules".split(" "),
    isPlainText ? "-F" : "-E",
    ...(/[A-Z]/.test(query) ? [] : ["-i"]),
    ...(context > 0 ? ["-C", String(context)] : []),
    ...(glob ? [`--include=${glob}`] : []),
    ...["-e", query, "--", place],
  ];
}
