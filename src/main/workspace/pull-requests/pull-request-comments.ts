import { z } from "zod";
import type { PrComment } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { readAddress, requireTarget } from "./pull-request-target.ts";
import { parseJson } from "./read-pull-request.ts";
import { runGh } from "./run-gh.ts";

/** What others wrote: on lines, as reviews, and in the conversation. */
export async function pullRequestComments(
  folder: string,
  target: number | string,
): Promise<readonly PrComment[]> {
  const view = ["pr", "view", "--json", "number,url,comments,reviews", "--", requireTarget(target)];
  const viewed = await runGh(folder, view, 20_000);
  if (!viewed.ok) throw new Error(viewed.message);
  const { url, reviews, comments } = viewAnswer.parse(parseJson(viewed.stdout));
  return [
    ...readLineComments(await fetchLineComments(folder, url)),
    ...readEntries(reviews).map(({ id, author, body, state, submittedAt }) => ({
      id: `review-${id}`,
      author: author || translate("core.pr.defaultReviewer"),
      body,
      state,
      createdAt: submittedAt,
    })),
    ...readEntries(comments).map(({ id, author, body, createdAt, url }) => ({
      id: `comment-${id}`,
      author: author || translate("core.pr.defaultCommenter"),
      body,
      createdAt,
      url,
    })),
  ];
}

/** `gh pr view` doesn't include line comments. */
async function fetchLineComments(folder: string, url: string): Promise<string> {
  const { host, owner, repository, number } = readAddress(url) ?? {};
  if (host !== "github.com") return "";
  const path = `repos/${owner}/${repository}/pulls/${number}/comments?per_page=100`;
  const fetched = await runGh(folder, ["api", "--paginate", path], 45_000);
  return fetched.ok ? fetched.stdout : "";
}

const readLineComments = (output: string): readonly PrComment[] =>
  readEntries(readPages(output)).map((entry, index) => ({
    id: `inline-${entry.id ?? index}`,
    author: entry.user || translate("core.pr.defaultReviewer"),
    body: entry.body,
    path: entry.path,
    line: entry.line ?? entry.original_line,
    diffHunk: entry.diff_hunk,
    createdAt: entry.created_at,
    url: entry.html_url,
  }));

/** The pages are concatenated JSON arrays; "][" outside a string occurs only between them. */
function readPages(output: string): readonly unknown[] {
  const marked = output.replace(/"[^"\\]*(?:\\.[^"\\]*)*"|\](?=\s*\[)/g, (found) =>
    found === "]" ? "]\0" : found,
  );
  return marked.split("\0").flatMap((page) => list.parse(parseJson(page)));
}

const list = z.array(z.unknown()).catch([]);
const text = z.string().optional().catch(undefined);
const line = z.number().optional().catch(undefined);
const person = z
  .object({ login: text })
  .transform(({ login }) => login)
  .optional()
  .catch(undefined);

const viewAnswer = z
  .object({ url: z.string().catch(""), reviews: list, comments: list })
  .catch({ url: "", reviews: [], comments: [] });

const entry = z.object({
  id: z.union([z.string(), z.number()]).optional().catch(undefined),
  body: z.string().trim().min(1),
  author: person,
  user: person,
  state: text,
  path: text,
  line,
  original_line: line,
  diff_hunk: text,
  createdAt: text,
  created_at: text,
  submittedAt: text,
  url: text,
  html_url: text,
});

/** Skips entries without text. */
const readEntries = (entries: readonly unknown[]) =>
  entries.flatMap((each) => entry.safeParse(each).data ?? []);
