/*
 * Hands the output of `git grep` to the collector and tells the caller whether another engine must
 * try.
 */
import { runGit } from "../git/run-git.ts";
import type { SearchEngine } from "./hit-collector.ts";

const maxBytes = 16 * 1024 * 1024;

export const searchWithGit: SearchEngine = async ({ project, query, hits }) => {
  const options = "-n -I -i --null --fixed-strings --untracked --no-textconv --no-color --no-column".split(
    " ",
  );
  const { code, stdout, isCut } = await runGit(project, ["grep", ...options, "-e", query, "--"], {
    maxBytes,
  });
  hits.addOutput(stdout);
  // Code 1 means no match; cut output suffices if it filled the collector.
  return code === 0 || code === 1 || (isCut && hits.isFull);
};
