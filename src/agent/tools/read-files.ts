/*
 * Defines a tool that reads the given paths one after another under a shared character budget,
 * then words the results as blocks. Text gets a heading if there are several results, a picture
 * follows its path, and a problem becomes a sentence. A problem beside a successful read is just
 * part of the answer; only if every path failed does the call throw.
 */
import { parse, resolve } from "node:path";
import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import { expandHome } from "../../shared/node/paths.ts";
import { pathsToRead } from "../../shared/threads/tool-input.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool, ToolContentBlock } from "../tool.ts";
import { defineTool } from "./define-tool.ts";
import { findFiles } from "./find-files.ts";
import { type ReadResult, readFileForModel } from "./read-file.ts";

/**
 * The tool's description names this number in words, so both must change together.
 */
const maxCharactersPerFile = 48_000;
const maxCharactersPerCall = 144_000;

export const readInput = z.object({
  paths: z.array(z.string()).min(1).describe("Files to read, relative to the working folder or absolute."),
  start_line: z.int().min(1).optional().describe("First line to read, from 1."),
  end_line: z.int().min(1).optional().describe("Last line to read, itself included."),
});

export function readFilesTool(cwd: string): AgentTool {
  return defineTool({
    name: toolNames.readFiles,
    description:
      `Reads files, several in one call if you need them. Relative paths start at ${cwd}. ` +
      "Text comes with a number and a tab before each line, which are not part of the file. " +
      "A call gives at most 2,000 lines or 48,000 characters of each file; for the rest of a longer one, " +
      "use start_line and end_line. Pictures (PNG, JPEG, GIF, WebP) are shown to you; a folder gives its entries.",
    input: readInput,
    executionMode: "parallel",
    // Whatever form the paths came in, they end up under `paths`; other fields of a record stay as
    // given.
    normalize: (given) => ({ ...(isRecord(given) ? given : {}), paths: pathsToRead(given) }),
    async execute({ paths, start_line: startLine, end_line: endLine }, { signal }) {
      const results: { path: string; result: ReadResult }[] = [];
      let charactersLeft = maxCharactersPerCall;
      // The set drops repeated spellings and keeps the order. Reading can't run side by side here,
      // as each limit depends on what the files before it used.
      for (const path of new Set(paths)) {
        // After two texts of 50,000 characters, 44,000 are left for the third file.
        const maxCharacters = Math.min(maxCharactersPerFile, charactersLeft);
        const window = { maxCharacters, ...(startLine && { startLine }), ...(endLine && { endLine }) };
        const result: ReadResult =
          maxCharacters > 0
            ? await readFileForModel(resolve(cwd, expandHome(path)), window, signal)
            : { type: "problem", text: "was not read: this answer is full. Read it in a call of its own" };
        // Line numbers and notes count here but not in the file's own limit, so the rest can fall
        // below zero. Pictures use up nothing.
        if (result.type === "text") charactersLeft -= result.text.length;
        results.push({ path, result });
      }
      const blocks: ToolContentBlock[] = [];
      for (const { path, result } of results) {
        if (result.type === "image") blocks.push({ type: "text", text: path }, result);
        else if (result.type === "problem") {
          // Compares the exact wording from `read-file.ts`; a change there would silently end the
          // suggestions.
          const others = result.text === "does not exist" ? await similarFiles(cwd, path, signal) : "";
          blocks.push({ type: "text", text: `${path} ${result.text}.${others}` });
        } else {
          const text = results.length > 1 ? `=== ${path} ===\n${result.text}` : result.text;
          blocks.push({ type: "text", text });
        }
      }
      const texts = blocks.map((block) => (block.type === "text" ? block.text : ""));
      if (results.every(({ result }) => result.type === "problem")) throw new Error(texts.join("\n"));
      // Without a picture the blocks are joined into one string, a blank line between them.
      return blocks.some((block) => block.type === "image") ? blocks : texts.join("\n\n");
    },
  });
}

/** Models often remember a file's name but not its folder or its ending. */
async function similarFiles(cwd: string, path: string, signal: AbortSignal): Promise<string> {
  // "lib/Utils.js" gives the stem "Utils", sought in any folder with or without an ending.
  // Escaping makes glob characters in a name stand for themselves.
  const stem = parse(path).name.replace(/[*?[\]{}\\!]/g, "\\$&");
  // A failed search only leaves out the hint; the problem itself is still reported.
  const files = await findFiles(cwd, ".", `**/${stem}{,.*}`, signal).catch(() => []);
  return files.length > 0 ? ` There is ${files.slice(0, 5).join(", ")}.` : "";
}
