/*
 * Defines the tool that reads up to ten web addresses in one call. The pages are fetched side by
 * side through `fetchPage`, shortened to a shared budget and joined into one answer in the order
 * of the requests.
 */
import { z } from "zod";
import { addressesToFetch } from "../../shared/threads/tool-input.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool } from "../tool.ts";
import { firstPart } from "./cut-text.ts";
import { defineTool } from "./define-tool.ts";
import { fetchPage } from "./fetch-page.ts";
import { joinAnswers } from "./join-answers.ts";

const maxCharactersPerPage = 48_000;
const maxCharactersPerCall = 144_000;

const input = z.object({
  requests: z
    .array(z.object({ url: z.string().describe("The full address, http or https.") }))
    .min(1)
    .max(10),
});

export function fetchWebContentTool(): AgentTool {
  return defineTool({
    name: toolNames.fetchWebContent,
    description:
      "Reads web pages and other texts on the web, or from a server on this computer. Pages come as Markdown with " +
      "their links; scripts in them are not run. An address that leads to another host is told, not followed.",
    input,
    executionMode: "parallel",
    // If no addresses are found, `requests` is undefined, which the schema does not accept.
    normalize: (given) => ({ requests: addressesToFetch(given)?.map((url) => ({ url })) }),
    async execute({ requests }, { signal }) {
      const results = await Promise.allSettled(requests.map(({ url }) => fetchPage(url, signal)));
      // `allSettled` turns a stop into ordinary failures; without this check they would be
      // reported as page texts.
      signal.throwIfAborted();
      // Up to three pages get 48,000 characters each; ten get 14,400 each.
      const maxCharacters = Math.min(maxCharactersPerPage, maxCharactersPerCall / requests.length);
      const texts = results.map((result) => {
        const text =
          result.status === "rejected" ? (result.reason as Error).message : result.value || "(empty)";
        const cut = text.length > maxCharacters ? `\n\n[The first part of ${text.length} characters.]` : "";
        return firstPart(text, maxCharacters) + cut;
      });
      const addresses = requests.map(({ url }) => url);
      const answer = joinAnswers(addresses, texts);
      // A failed page is only a text among others as long as one succeeded.
      if (results.every(({ status }) => status === "rejected")) throw new Error(answer);
      return answer;
    },
  });
}
