/*
 * Builds the tools of an agent whose project folder lies on a server. Commands and searches run in
 * a shell there, while edits and patches are carried out on a local mirror of the touched files,
 * which is then written back. Paths given to the file tools are first resolved to absolute paths
 * on the server. Every tool first waits until the leftovers of lost commands are dealt with, and
 * only a command whose connection drops can add a new one.
 */
import { randomUUID } from "node:crypto";
import { join, posix } from "node:path";
import {
  CommandExitError,
  CommandLostError,
  CommandOutput,
  truncateCommandOutput,
} from "../../../agent/tools/command-output.ts";
import { editorExecutor } from "../../../agent/tools/editor-executor.ts";
import { patchExecutor } from "../../../agent/tools/patch/patch-executor.ts";
import type { CommandInput, ToolExecutors } from "../../../agent/tools/tool-executors.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type PatchHeader, patchHeaders } from "../../../shared/threads/patch-text.ts";
import { ignoreFileNames, ignoreLinesIn } from "../guard/paths/ignore-files.ts";
import { filterIgnoredResult } from "../guard/paths/private-files-in-output.ts";
import { editInMirror, type MirroredFile } from "./edit-in-mirror.ts";
import type { LeftoverCommands } from "./leftover-commands.ts";
import { RemoteFiles } from "./remote-files.ts";
import { shellQuote } from "./shell-quote.ts";
import { sliceLines } from "./slice-lines.ts";
import { type SshClient, withoutSharingNotes } from "./ssh-client.ts";
import { SshConnectionError } from "./ssh-failure.ts";

const commandMinutes = 30;
const searchMs = 120_000;

/**
 * Answers the project's lists of private files, a NUL and the hits. The grep of small systems knows neither binary
 * files nor folders to leave out.
 */
const searchScript = `cd -- "$1" || exit 1
for list in ${ignoreFileNames.join(" ")}; do
  if [ -f $list ] && [ ! -L $list ]; then head -c 128000 $list; echo; fi
done
printf '\\0'
case $2 in *[[:upper:]]*) i=;; *) i=-i;; esac
if command -v rg >/dev/null 2>&1
then rg -n --no-heading --color never -S -m 50 -- "$2" .
elif echo a | grep -qI --exclude-dir=.git a 2>/dev/null
then grep -rnIE $i --exclude-dir=.git --exclude-dir=node_modules -m 50 -- "$2" .
else find . '(' -name .git -o -name node_modules ')' -prune -o -type f -exec grep -HnE $i -m 50 -- "$2" {} +
fi </dev/null | head -n 400`;

/** The tools of an agent whose project is a folder on a server. */
export function remoteExecutors(
  client: SshClient,
  leftovers: LeftoverCommands,
  connection: SshConnection,
  root: string,
): ToolExecutors {
  const files = new RemoteFiles(client, connection);

  // Collects the output while it arrives, so that it can still be shown when the time runs out or
  // the connection drops.
  async function bash(input: CommandInput, signal: AbortSignal): Promise<string> {
    // The joined mark is exported into the command's environment, which its child processes
    // inherit, and the same mark tells leftovers.end what to look for.
    const mark = [randomUUID(), randomUUID()] as const;
    const output = { stdout: new CommandOutput(), stderr: new CommandOutput() };
    const takeOutput = (note = "") => {
      const parts = [output.stdout.take(), withoutSharingNotes(output.stderr.take()), note];
      return truncateCommandOutput(parts.filter(Boolean).join("\n"));
    };
    // Each part on a line of its own: were the folder gone, the rest of a line could run in another one.
    const command = `cd -- ${shellQuote(root)} || exit 1\nexport AGENT_COMMAND_ID=${mark.join("")}\n${commandLine(input)}`;
    try {
      const { code, ended } = await client.run(connection, command, {
        signal,
        timeoutMs: commandMinutes * 60_000,
        onOutput: (chunk, stream) => output[stream].add(chunk),
      });
      // A command that was stopped or ran out of time may still have processes on the server. They
      // are ended before the abort is thrown, so that nothing is running any more when the caller
      // learns of it.
      if (ended !== "exit") await leftovers.end(connection, mark);
      signal.throwIfAborted();
      const text = takeOutput(
        ended === "timeout" ? `[Ended after ${commandMinutes} minutes, the time limit.]` : "",
      );
      if (code !== 0) throw new CommandExitError(code, text);
      return text;
    } catch (error) {
      // Other failures of the connection pass through unchanged. After a drop the command may have
      // done part of its work, so the error carries the output so far and what became of the rest.
      if (!(error instanceof SshConnectionError) || error.failure !== "disconnected") throw error;
      const note = `[${error.message} ${fates[await leftovers.end(connection, mark)]}]`;
      throw new CommandLostError(takeOutput(note), { cause: error });
    }
  }

  /** Resolves the paths that an agent names to paths on the server. */
  async function locator(paths: readonly string[]): Promise<(path: string) => string> {
    // The home folder is only asked for when a path needs it.
    const home = paths.some(isBelowHome) ? (await client.account(connection)).home : "";
    // With the home "/srv", "~/notes.txt" becomes "/srv/notes.txt". Absolute paths stay as they
    // are, and ".." may lead out of the project. The rules of POSIX hold whatever system this
    // computer has.
    return (path) => posix.resolve(root, isBelowHome(path) ? `${home}${path.slice(1)}` : path);
  }

  const executors: ToolExecutors = {
    bash: (input, _, { abortSignal }) => bash(input, abortSignal),

    async readFile({ path: given, start_line, end_line }, { abortSignal }) {
      const path = (await locator([given]))(given);
      const content = await files.read(path, abortSignal);
      if (!content) throw new Error(translate("core.ssh.errors.readFailed", { path }));
      if (content.includes(0)) throw new Error(translate("core.ssh.errors.binaryFile", { path }));
      return sliceLines(content.toString(), start_line, end_line);
    },

    async search(pattern, _, { abortSignal: signal }) {
      const options = { signal, timeoutMs: searchMs };
      // Folder and pattern are passed as "$1" and "$2" and never become part of the script's text.
      const { code, stdout, stderr } = await client.runScript(
        connection,
        searchScript,
        [root, pattern],
        options,
      );
      // The script ends in a pipe to "head", so a search without hits, or with a broken pattern,
      // still gives 0. What remains is the "exit 1" after a failed "cd".
      if (code !== 0) {
        throw new Error(translate("core.ssh.errors.folderMissing", { path: root, name: connection.name }));
      }
      const text = stdout.toString();
      // For "plan.md\n\0./b.ts:1:two" the NUL is at 8 and hitsAt is 9: the first 8 characters are
      // the lists, and the hits start right behind the NUL.
      const hitsAt = text.indexOf("\0") + 1;
      const hidden = [ignoreLinesIn(text.slice(0, hitsAt - 1))];
      const hits = String(filterIgnoredResult(text.slice(hitsAt), root, hidden));
      const found = truncateCommandOutput(hits).trim();
      // Such as what is wrong with the pattern.
      return found || [translate("core.ssh.noMatches"), stderr.trim()].filter(Boolean).join("\n");
    },

    async editor(input, _, { abortSignal }) {
      const path = (await locator([input.path]))(input.path);
      // The whole server path is repeated below the mirror: "/srv/app/a.txt" lies at
      // "srv/app/a.txt" in it.
      return editInMirror(files, [{ path }], abortSignal, (mirror) =>
        editorExecutor({ ...input, path: join(mirror, path) }, mirror, { abortSignal }),
      );
    },

    async applyPatch({ input: patch }, _, { abortSignal }) {
      const headers = patch.split("\n").flatMap((line) => headerIn(line) ?? []);
      const locate = await locator(headers.map(({ path }) => path));
      return editInMirror(files, touchedFiles(headers, locate), abortSignal, (mirror) => {
        // The same locate serves the list of mirrored files and the rewritten patch, so both name
        // the same places. It has resolved every ".." before the join, which keeps even paths
        // outside the project below the mirror.
        const input = withPaths(patch, (path) => join(mirror, locate(path)));
        return patchExecutor({ input }, mirror, { abortSignal });
      });
    },
  };

  /** What an earlier command left behind must not get in the way of the next one. */
  const alone =
    <Args extends readonly unknown[]>(execute: (...args: Args) => Promise<string>) =>
    async (...args: Args) => {
      await leftovers.endAll(connection);
      return execute(...args);
    };
  return {
    bash: alone(executors.bash),
    readFile: alone(executors.readFile),
    search: alone(executors.search),
    editor: alone(executors.editor),
    applyPatch: alone(executors.applyPatch),
  };
}

/** What becomes of a command whose connection is lost. */
const fates = {
  ended: "What was still running of the command has been ended on the server.",
  later: "The command may still be running on the server. It is ended as soon as the server can be reached.",
  unknown: "The command may still be running on the server: check that before you run it again.",
};

/**
 * Only the account's own home is meant: "~other/x" is an ordinary name below the project.
 */
const isBelowHome = (path: string) => path === "~" || path.startsWith("~/");

/**
 * A command given as text runs as it is. In the other form just the arguments are quoted, so the
 * command may itself contain shell syntax.
 */
const commandLine = (input: CommandInput): string =>
  typeof input === "string" ? input : [input.command, ...(input.args ?? []).map(shellQuote)].join(" ");

function touchedFiles(
  headers: readonly PatchHeader[],
  locate: (path: string) => string,
): readonly MirroredFile[] {
  // A move has no source of its own and takes the path of the header before it: "Update File:
  // old.sh" and "Move to: new.sh" give two entries, the second with movedFrom set to the path of
  // "old.sh". A move that comes first gets none.
  return headers.map(({ action, path }, index) => {
    const from = action === "Move" ? headers[index - 1] : undefined;
    return { path: locate(path), ...(from && { movedFrom: locate(from.path) }) };
  });
}

/** Every path that the patch names becomes another one, also those that lead out of the project. */
const withPaths = (patch: string, move: (path: string) => string): string =>
  patch
    .split("\n")
    .map((line) => {
      const header = headerIn(line);
      if (!header) return line;
      const { action, path } = header;
      return `*** ${action === "Move" ? "Move to" : `${action} File`}: ${move(path)}`;
    })
    .join("\n");

/**
 * Lines of content start with "+", "-" or a blank, so text that merely reads like a header is left
 * alone.
 */
const headerIn = (line: string) => (line.startsWith("*** ") ? patchHeaders(line)[0] : undefined);
