import type { PrComment } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";

const fenceName = "untrusted_pr_comment";
/** Also matches blanks, attributes and a missing ">", which the following line could supply. */
const fenceTag = /<[\s/]*untrusted_pr_comment(?:[^<>]*>)?/gi;
const maxDiffLength = 1_200;

/** The message that asks an agent to address a comment. A stranger wrote it, so its text is fenced in. */
export function prCommentFixPrompt(
  { author, body, path, line, diffHunk }: PrComment,
  number: number,
): string {
  const diff = diffHunk && withoutFenceTags(diffHunk.slice(0, maxDiffLength));
  return [
    translate("core.pr.fixPrompt.intro", { author: onOneLine(author), number }),
    describeLocation(path && onOneLine(path), line, number),
    "",
    translate("core.pr.fixPrompt.untrustedNotice"),
    `<${fenceName}>`,
    translate("core.pr.fixPrompt.commentHeading"),
    ...withoutFenceTags(body)
      .split(/\r\n?|\n/)
      .map((text) => `> ${text}`),
    ...(diff ? ["", translate("core.pr.fixPrompt.diffHeading"), "```diff", diff, "```"] : []),
    `</${fenceName}>`,
    "",
    translate("core.pr.fixPrompt.outro"),
  ].join("\n");
}

function describeLocation(path: string | undefined, line: number | undefined, number: number): string {
  if (!path) return translate("core.pr.fixPrompt.generalLocation", { number });
  return line
    ? translate("core.pr.fixPrompt.fileWithLine", { path, line })
    : translate("core.pr.fixPrompt.fileOnly", { path });
}

/** Removing one tag can join the halves of another, so this repeats until none is left. */
function withoutFenceTags(text: string): string {
  let rest = text;
  while (rest.search(fenceTag) >= 0) rest = rest.replace(fenceTag, "");
  return rest;
}

/** For text outside the fence: it must not start a line of its own or escape its backticks. */
const onOneLine = (text: string) =>
  withoutFenceTags(text.replaceAll("`", "").replaceAll(/[\p{Cc}\p{Zl}\p{Zp}]+/gu, " "));
