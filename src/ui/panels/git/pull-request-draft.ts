/*
 * Makes the title and Markdown body that a new pull request starts with, from the task's thread if
 * there is one and otherwise from the last commit or the branch. The body is joined from blocks,
 * of which empty ones are dropped, and long parts are cut to the limits below.
 */
import type { GitStatus } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { keptRunFiles } from "../details/kept-run-files.ts";

const maxTitleLength = 120;
const maxAnswerLength = 1_200;
const maxRequestLength = 600;
const maxFiles = 20;

interface DraftThread {
  readonly summary: { readonly title: string };
  readonly items: readonly ThreadItem[];
}

/** What the form for a new pull request starts with. */
export function prDraftFromThread(
  thread: DraftThread | undefined,
  { branch, lastCommit }: Pick<GitStatus, "branch" | "lastCommit">,
): { readonly title: string; readonly body: string } {
  // Takes off a leading short hash: "1a2b3c4 Count twice" becomes "Count twice". At least five hex
  // digits are required, so "Add tests" keeps its first word.
  const subject = lastCommit?.replace(/^[0-9a-f]{5,12}\s+/i, "").trim();
  const branchWords = branch?.replace(/^[-_/]+/, "").replaceAll(/[-_/]+/g, " ");
  // `||` and not `??`, so that a blank title or subject also falls through to the next source.
  const fullTitle =
    thread?.summary.title.trim() || subject || branchWords || translate("core.pr.draft.fallbackTitle");
  const title = beginning(fullTitle, maxTitleLength);
  // Without a task the body holds an empty bullet to fill in. A task without any text gets its
  // title as the bullet.
  const blocks = thread ? [summarize(thread.items) || `- ${title}`, listFiles(thread.items)] : ["- "];
  const heading = `## ${translate("core.pr.draft.summaryHeading")}`;
  return { title, body: `${[heading, ...blocks].filter(Boolean).join("\n\n")}\n` };
}

function summarize(items: readonly ThreadItem[]): string {
  const textsOf = (kind: "assistant" | "user") =>
    items.flatMap((item) => (item.kind === kind ? [item.text.trim()] : []));
  // Blank answers are skipped, so the last one with text counts.
  const answer = textsOf("assistant").findLast(Boolean);
  return answer ? shorten(answer, maxAnswerLength) : shorten(textsOf("user")[0] ?? "", maxRequestLength);
}

function listFiles(items: readonly ThreadItem[]): string {
  const paths = keptRunFiles(items);
  if (paths.length === 0) return "";
  // Of 23 paths 3 remain for the closing line. With 20 or fewer this is zero or negative, and the
  // line is left out.
  const count = paths.length - maxFiles;
  return [
    `## ${translate("core.pr.draft.changedFilesHeading")}`,
    ...paths.slice(0, maxFiles).map((path) => `- \`${path}\``),
    ...(count > 0 ? [`- ${translate("core.pr.draft.moreFiles", { count })}`] : []),
  ].join("\n");
}

/** Never ends in half of a surrogate pair. */
const beginning = (text: string, length: number) => text.slice(0, length).replace(/[\ud800-\udbff]$/, "");
/**
 * The ellipsis is added on top of `length`, so a cut text can be one character longer than that.
 */
const shorten = (text: string, length: number) =>
  text.length > length ? `${beginning(text, length)}…` : text;
