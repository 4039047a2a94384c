/*
 * Builds three agent tools whose real work is done by functions passed in: one reads a file, one
 * answers a search query, one runs a command line. A tool takes a list, calls its function once
 * for each entry with the abort signal of the call, and joins the answers into one text. Files and
 * commands are taken one after another, queries all at once. A failed read becomes part of the
 * answer unless all reads fail, whereas a failed command or query ends the call. The cwd appears
 * only in the descriptions, so the functions passed in decide where relative paths start.
 */
import { z } from "zod";
import { errorMessage } from "../../shared/errors.ts";
import { isRecord } from "../../shared/is-record.ts";
import { commandsOfInput } from "../../shared/threads/command-lines.ts";
import { pathsToRead, withQueries } from "../../shared/threads/tool-input.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool } from "../tool.ts";
import { CommandExitError, CommandLostError, joinCommandOutputs } from "./command-output.ts";
import { defineTool } from "./define-tool.ts";
import { joinAnswers } from "./join-answers.ts";
import { readInput } from "./read-files.ts";
import type { ToolExecutors } from "./tool-executors.ts";

/** The reading, searching and running tools for a project on a server. */
export function remoteReadFilesTool(cwd: string, readFile: ToolExecutors["readFile"]): AgentTool {
  return defineTool({
    name: toolNames.readFiles,
    description:
      `Reads text files on the server, several in one call if you need them. Relative paths start at ${cwd}. ` +
      "A call gives at most 2,000 lines or 48,000 characters of each file; for the rest of a longer one, use " +
      "start_line and end_line.",
    input: readInput,
    executionMode: "parallel",
    normalize: (given) => ({ ...(isRecord(given) ? given : {}), paths: pathsToRead(given) }),
    // Whatever the input holds besides paths goes with each path, so one range of lines applies to
    // all files of the call.
    async execute({ paths, ...lines }, { signal }) {
      const texts: string[] = [];
      // Keeps the errors themselves beside their texts. With two paths and one failure the call
      // succeeds and shows the message in that file's place; with two failures it throws the first
      // error.
      const failures: unknown[] = [];
      for (const path of paths) {
        try {
          texts.push(await readFile({ path, ...lines }, { abortSignal: signal }));
        } catch (error) {
          // A stop must end the call here; otherwise it would be recorded as the failure of one
          // file and the loop would go on.
          signal.throwIfAborted();
          failures.push(error);
          // The message takes the place of the file's text, so that texts and paths stay in step
          // for joinAnswers.
          texts.push(errorMessage(error));
        }
      }
      // A single failure is rethrown unchanged, so that the executor's owner can recognise a lost connection.
      if (failures.length === paths.length) throw failures[0];
      return joinAnswers(paths, texts);
    },
  });
}

const searchInput = z.object({
  queries: z
    .array(z.string().min(1))
    .min(1)
    .max(20)
    .describe("Regular expressions to search for, each answered on its own."),
});

export function remoteSearchTool(cwd: string, search: ToolExecutors["search"]): AgentTool {
  return defineTool({
    name: toolNames.searchCodebase,
    description:
      `Searches the text of the files in ${cwd} on the server. Answers lines of path:line:text. Queries are ` +
      "regular expressions; one without capital letters also matches capitals.",
    input: searchInput,
    executionMode: "parallel",
    normalize: withQueries,
    async execute({ queries }, context) {
      const options = { abortSignal: context.signal };
      // Promise.all keeps the order of the queries, whichever finishes first, so answers and
      // queries match by index. One rejected search rejects the whole call.
      const answers = await Promise.all(queries.map((query) => search(query, context, options)));
      return joinAnswers(queries, answers);
    },
  });
}

const commandsInput = z.object({
  commands: z.array(z.string()).min(1).describe("Command lines, run one after another."),
});

export function remoteCommandsTool(cwd: string, bash: ToolExecutors["bash"]): AgentTool {
  return defineTool({
    name: toolNames.runCommands,
    description:
      `Runs command lines in ${cwd} on the server, one after another; the first that fails ends the call. Each has ` +
      "a shell of its own, so a changed folder or variable does not last. Nobody can answer questions: pass " +
      "options such as --yes. Start servers with nohup, their output sent to a file, and & at the end, or the call " +
      "does not return. Of a long output you get the beginning and the end.",
    input: commandsInput,
    normalize: (given) => ({ commands: commandsOfInput(given) }),
    async execute({ commands }, context) {
      const answers: string[] = [];
      // The command line is shown only when there are several. trimEnd takes away the line break
      // left by a silent command, so "true" gives just "$ true".
      const add = (commandLine: string, output: string) =>
        answers.push(commands.length > 1 ? `$ ${commandLine}\n${output}`.trimEnd() : output);
      for (const commandLine of commands) {
        try {
          add(commandLine, await bash(commandLine, context, { abortSignal: context.signal }));
        } catch (error) {
          // The new error keeps its type and cause, so that callers can still recognise it, but
          // its message also holds the outputs of the commands that ran before.
          if (error instanceof CommandLostError) {
            add(commandLine, error.message);
            throw new CommandLostError(joinCommandOutputs(answers), { cause: error.cause });
          }
          // Other errors, such as a stop, pass through unchanged and without the outputs gathered
          // so far.
          if (!(error instanceof CommandExitError)) throw error;
          // If the second of three commands exits with 3, the error has code 3 and the outputs of
          // the first two, and the third never runs.
          add(commandLine, error.output);
          throw new CommandExitError(error.code, joinCommandOutputs(answers));
        }
      }
      return joinCommandOutputs(answers) || "(no output)";
    },
  });
}
