import { errorCode } from "../../../shared/errors.ts";
import { readingLimits, runChild } from "../../../shared/node/run-child.ts";
import type { SearchEngine } from "./hit-collector.ts";

const options =
  "--no-config --no-messages --line-number --with-filename --no-heading --null --color never --path-separator / " +
  // Longer than a hit's text, so that the note on what is left out never shows.
  "--fixed-strings --smart-case --max-count 50 --max-columns 1000 --max-columns-preview";

export const searchWithRipgrep: SearchEngine = async ({ project, query, shown, hits }) => {
  // Only spares it the reading: hits are checked in any case. Brackets are ordinary characters to us.
  const excluded = shown.excluded.flatMap((glob) => ["--glob", `!${glob.replace(/[\\[\]]/g, "\\$&")}`]);
  const complaints: Buffer[] = [];
  try {
    const { code } = await runChild("rg", [...options.split(" "), ...excluded, "--", query, "./"], {
      ...readingLimits,
      cwd: project,
      signal: hits.signal,
      onOutput: (chunk, stream) => {
        if (stream === "stdout") hits.addOutput(chunk);
        else complaints.push(chunk);
      },
    });
    // Files that can't be read make it fail, too, but they give no message: the other hits are right.
    return hits.isFull || code === 0 || code === 1 || (code === 2 && complaints.length === 0);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return false;
    throw error;
  }
};
