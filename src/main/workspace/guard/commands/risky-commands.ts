import type { ShellCommand } from "../shell/command-words.ts";
import { plainForms } from "../shell/plain-forms.ts";
import { shellCommands } from "../shell/shell-commands.ts";
import { isInOnePart, isInOrder } from "./in-order.ts";
import { asksForVersion } from "./version-query.ts";

type Pattern = (text: string) => boolean;

const anywhere =
  (pattern: RegExp): Pattern =>
  (text) =>
    pattern.test(text);

/** Matches the word, followed in the same part of the line by what makes it risky. */
const followed =
  (word: RegExp, by: RegExp): Pattern =>
  (text) =>
    isInOnePart(text, word, by);

const choice = (names: string): string => `(?:${names.trim().split(/\s+/).join("|")})`;

const riskyPrograms = [
  // Privilege changes, remote access, control of the person's programs, and programs from the network.
  `${choice("sudo su doas nc ncat netcat socat telnet ftp sftp open xdg-open npx bunx uvx")}\\s`,
  // Commands that delete files or change the system.
  `${choice("rm unlink xargs")}(?:\\s|$)`,
  `${choice(`rmdir shred srm mkfs\\S* dd diskutil fdisk launchctl systemctl shutdown reboot halt killall pkill
    crontab tccutil csrutil spctl networksetup systemsetup pmset scutil xattr`)}\\b`,
  "kill\\s+-(?:s\\s+)?(?:9|(?:SIG)?KILL)\\b|env\\s+(?!in\\s)\\S|(?:chown|chgrp)\\s|chmod\\s+(?:-R\\s+)?[0-7]*777\\b",
  // These are words of the shell, and "docs/source" is a folder.
  "(?<!/)(?:eval|exec|source)(?:\\s|$)",
].join("|");

const riskyWindowsPrograms = [
  `${choice(`del erase rd diskpart regedit schtasks taskkill wmic bcdedit takeown icacls remove-item
    set-executionpolicy stop-process invoke-expression iex`)}(?:\\.exe)?(?:\\s|$)`,
  "reg(?:\\.exe)?\\s+(?:add|delete|import)\\b",
].join("|");

// "@types/node" is a package.
const interpreters = `(?<!@[\\w.-]+/)(${choice(`bash sh zsh fish dash ksh csh tcsh python node nodejs perl ruby php deno bun tsx
  ts-node lua Rscript swift osascript`)})[\\d.]*(?=[\\s|;&)]|$)`;

/** Where a command can begin. */
const start = "(?:^|[\\s;&|(/])";
const riskyStart = new RegExp(`${start}(?:${riskyPrograms})`);
const riskyWindowsStart = new RegExp(`(?:${start}|\\\\)(?:${riskyWindowsPrograms})`, "i");
const interpreterStart = new RegExp(`${start}${interpreters}(?:\\s+(-\\S+)\\s*(?=[|;&]|$))?`, "g");
/**
 * A quick filter that matches wherever one of the three patterns above does, so that most long texts are
 * scanned only once.
 */
const anyStart = new RegExp(
  `(?:${start}|\\\\)(?:${riskyPrograms}|${riskyWindowsPrograms}|${interpreters})`,
  "i",
);

const startsRiskyProgram: Pattern = (text) =>
  anyStart.test(text) && (riskyStart.test(text) || riskyWindowsStart.test(text) || startsInterpreter(text));

const riskyWords = new RegExp(
  `\\b(?:${[
    "(?:ssh|scp)\\s",
    // Publishing, installing for everybody, running what was just downloaded.
    "(?:npm|pnpm|yarn)\\s+(?:publish|unpublish|owner|token|adduser|login)\\b",
    "yarn\\s+global\\s+add\\b",
    "(?:(?:pnpm|yarn)\\s+dlx|pipx\\s+run)\\b",
    // Commands that affect other machines.
    "docker\\s+(?:rm|rmi|system\\s+prune|volume\\s+rm|compose\\s+down\\s+-v)\\b",
    "(?:kubectl\\s+(?:delete|apply|replace)|terraform\\s+(?:apply|destroy))\\b",
    "(?:security|osascript|defaults\\s+write)\\b",
    // Writing outside the project.
    "tee\\s+(?:-a\\s+)?[\"']?[~/$]",
  ].join("|")})`,
);

/** Programs that are risky with some of their arguments, each with a pattern below. */
const doubtfulPrograms = /\b(?:powershell|pwsh|chmod|git|curl|wget|rsync|mv|find|npm|pnpm|yarn|bun)\b/i;

const riskyArguments: readonly Pattern[] = [
  followed(/\b(?:powershell|pwsh)(?:\.exe)?\b/i, /\s-(?:e|enc|encodedcommand)\b/i),
  // Makes a file executable.
  followed(/\bchmod\b/, /[+=][a-wyz]*x|\s(?=[0-7]*[1357])[0-7]+(?:\s|$)/),
  // Git where it loses or publishes work. In "git add config" the word is a file, in "git switch push" a branch.
  followed(
    /\bgit\b(?!(?:\s+-C\s+\S+)?\s+(?:add|blame|branch|checkout|commit|diff|fetch|log|merge|mv|pull|restore|show|stash|switch|tag)\s)/,
    /\s(?:push|rebase|filter-branch|filter-repo|update-ref|replace|config)\b/,
  ),
  followed(
    /\bgit\b/,
    /\s(?:reset\s+--hard|clean\s+-[a-zA-Z]*f|checkout\s+--\s|branch\s+-D|reflog\s+expire|gc\s+--prune)/,
  ),
  // Uploads.
  followed(
    /\b(?:curl|wget)\b/i,
    /\s(?:--(?:upload-file|data[a-z-]*|form[a-z-]*|json|post-data|post-file|body-data|body-file)|(?:-X|--request|--method)[\s=]*(?:POST|PUT|PATCH|DELETE))(?:[\s=@]|$)/i,
  ),
  // "-F" sends a form; "-f" only makes curl fail for an error page.
  followed(/\b(?:curl|wget)\b/i, /\s(?:-[a-zA-Z]*[dFT]|(?:-H|--header)[\s=]*['"]?@)/),
  (text) => isInOrder(text, /\brsync\s/, /:/),
  // Installing for everybody.
  followed(/\b(?:npm|pnpm|yarn|bun)\s+(?:i|install|add)\b/, /\s(?:-g|--global)\b/),
  // Writing outside the project.
  followed(/\bmv\s+/, /\s(?:\/(?!tmp\/)|~)/),
  followed(/\bfind\b/, /\s-(?:delete|exec|execdir|ok|okdir|fprint|fprint0|fprintf|fls)\b/),
];

/** `$((i + 1))` runs nothing. */
const sum = /\$\(\(\s*\$?\w+\s*(?:[-+*/%]\s*\$?\w+\s*)*\)\)/g;

const patterns: readonly Pattern[] = [
  // Substitutions, whose result only the shell knows.
  (text) => text.includes("`") || (text.includes("$(") && text.replace(sum, "").includes("$(")),
  startsRiskyProgram,
  anywhere(riskyWords),
  anywhere(/>\s*(?:\/(?!dev\/null(?![\w./-]))|~|["']?\$(?:HOME\b|\{HOME\b))/),
  (text) => doubtfulPrograms.test(text) && riskyArguments.some((pattern) => pattern(text)),
];

/** A variable names the program, or the shell reads a file. */
const runsUnknownProgram = ({ words: [first, second] }: ShellCommand): boolean =>
  first !== undefined &&
  ((first.dynamic && first.text.startsWith("$")) || (first.text === "." && second !== undefined));

/** An interpreter, unless it is only asked for its version. */
function startsInterpreter(text: string): boolean {
  for (const [, name = "", option] of text.matchAll(interpreterStart)) {
    if (option !== "--version" && !(option && asksForVersion(name, option))) return true;
  }
  return false;
}

/** Whether the command can change more than the project's files. False is no proof that it can't. */
export function isRiskyCommand(command: string, forms = plainForms(command)): boolean {
  return (
    shellCommands(command).some(runsUnknownProgram) ||
    forms.some((text) => patterns.some((pattern) => pattern(text)))
  );
}
