/** Detects what a tool call is about to do, for the intents that the person's rules can restrict. */
import { isRecord } from "../../../../shared/is-record.ts";
import { commandsOfInput } from "../../../../shared/threads/command-lines.ts";
import { patchText } from "../../../../shared/threads/patch-text.ts";
import { commandTools, editTools, toolNames } from "../../../../shared/threads/tool-names.ts";
import { gitSubcommand } from "../commands/git-subcommand.ts";
import { isInOnePart } from "../commands/in-order.ts";
import { findProgram, programName, type ShellCommand } from "../shell/command-words.ts";
import { commandsWithValues } from "../shell/known-values.ts";
import { plainForms } from "../shell/plain-forms.ts";
import { shellCommands } from "../shell/shell-commands.ts";
import { chordsOf, deletes as isDeletingChord, pressesReturn } from "./chord-meanings.ts";
import {
  type ComputerStep,
  deleteWords,
  isHarmlessReturn,
  menuItemOf,
  sendButtonWords,
  sendMenuWords,
  stepsOf,
  textOf,
} from "./computer-steps.ts";

/**
 * Also the key under which the guards made from rules are stored.
 */
export type Intent = "delete" | "push" | "send";

/** Each intent once, in the order in which it is found. */
export function toolCallIntents(tool: string, input: unknown): readonly Intent[] {
  const found: Intent[] = [];
  if (commandTools.has(tool)) {
    for (const command of commandsOfInput(input)) {
      if (isDeletingCommand(command)) found.push("delete");
      if (isGitPush(command)) found.push("push");
    }
  }
  // A tool may be in several groups, so the checks don't exclude each other.
  if (editTools.has(tool) && patchDeletesFile(input)) found.push("delete");
  // "computer_action" needs a record because its input is itself the step. For "computer_act",
  // stepsOf does that check.
  if (tool === toolNames.computerAct || (tool === toolNames.computerAction && isRecord(input))) {
    const app = isRecord(input) ? textOf(input.app) : "";
    const steps = tool === toolNames.computerAct ? stepsOf(input) : [input as ComputerStep];
    // Passes the index, since a Return is judged by the two steps before it.
    for (const index of steps.keys()) found.push(...stepIntents(app, steps, index));
  }
  return [...new Set(found)];
}

export const patchDeletesFile = (input: unknown): boolean => patchText(input).includes("*** Delete File:");

/**
 * Names must be in lower case here, as runsRemover converts what it finds: `DEL` is looked up as
 * `del`.
 */
const removers: ReadonlySet<string> = new Set(
  "rm rmdir unlink shred srm trash del erase rd remove-item".split(" "),
);
/** Options of "find". */
const runsNext = /^-(?:exec|ok)(?:dir)?$/;

/** A quick filter: matches every text that deletes by other means than a removal command. */
const quickFilter = /\b(?:git|find|mv|move|ditto|rsync|osascript)\b/i;

function isDeletingCommand(command: string): boolean {
  const parts = commandsWithValues(command);
  // Parsed commands come first, which finds `git -C a rm b` despite the option. The text patterns
  // then cover `find -delete` and moves to the trash. They only see texts that quickFilter lets
  // through, so the program of a new pattern has to be added there too.
  return (
    parts.some((part) => runsRemover(part) || /^(?:clean|rm)$/.test(subcommandOf(part))) ||
    plainForms(command, parts).some(
      (text) =>
        quickFilter.test(text) &&
        (/\bgit\s+(?:clean|rm)\b/.test(text) ||
          isInOnePart(text, /\bfind\b/, /\s-delete\b/) ||
          isInOnePart(text, /\b(?:mv|ditto|rsync)\b/, /\.Trash\b|\/Trash\//) ||
          isInOnePart(text, /\bosascript\b/i, /\bdelete\b/i) ||
          isInOnePart(text, /\bosascript\b/i, /\bmove\b/i, /\btrash\b/i) ||
          (/\.Trash\b/.test(text) && /\b(?:mv|move)\b/.test(text))),
    )
  );
}

function runsRemover(command: ShellCommand): boolean {
  const isRemover = (name: string) => removers.has(name.toLowerCase());
  // The second search covers `find . -exec rm {} +`, where the remover is an argument: the word
  // after `-exec` is compared without its folder. If nothing follows, the name is empty and
  // matches no remover.
  return (
    findProgram(command, isRemover) >= 0 ||
    command.words.some(
      ({ text }, index, words) => runsNext.test(text) && isRemover(programName(words[index + 1]?.text ?? "")),
    )
  );
}

function isGitPush(command: string): boolean {
  // The text pattern needs `push` right after `git`, so a call with options in between depends on
  // the parsed form.
  return (
    shellCommands(command).some((part) => subcommandOf(part) === "push") ||
    plainForms(command).some((text) => /\bgit\s+push\b/.test(text))
  );
}

const subcommandOf = ({ words }: ShellCommand): string => gitSubcommand(words) ?? "";

function stepIntents(app: string, steps: readonly ComputerStep[], index: number): readonly Intent[] {
  const step = steps[index] ?? {};
  const label = textOf(step.label);
  const item = menuItemOf(step);
  const chords = chordsOf(step);
  // The space keeps the label and the menu item from merging into one word.
  const deletes = deleteWords.isIn(`${label} ${item}`) || chords.some(isDeletingChord);
  // Labels and menu items have separate lists. A Return sends unless the steps before it or the
  // program show otherwise.
  const sends =
    sendButtonWords.isIn(label) ||
    sendMenuWords.isIn(item) ||
    (step.action === "key" && chords.some(pressesReturn) && !isHarmlessReturn(app, steps, index));
  // Deleting comes first if one step does both.
  return [...(deletes ? (["delete"] as const) : []), ...(sends ? (["send"] as const) : [])];
}
