/** Reads what a sign-in or an installation has written to its terminal. */
// biome-ignore-all lint/suspicious/noControlCharactersInRegex: terminal sequences consist of them.
import { firstPart } from "../../../../agent/tools/cut-text.ts";

const addresses = /https:\/\/[^\s"'<>`]+/g;

export function stripTerminalControls(text: string): string {
  return text
    .replace(/\x1b\]8;[^;\x07\x1b]*;([^\x07\x1b]*)(?:\x07|\x1b\\)/g, (_, target) => target && ` ${target} `)
    .replace(/\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)/g, "")
    .replace(/\x1b\[[\x30-\x3f]*[\x20-\x2f]*[\x40-\x7e]/g, "")
    .replace(/\x1b[\x40-\x5a\x5c-\x5f]/g, "")
    .replace(/\r(?!\n)/g, "\n");
}

/** An address at the very end of the output doesn't count: its rest may come with the next chunk. */
export function findSignInUrl(output: string): string | undefined {
  const complete = stripTerminalControls(output);
  const urls = Array.from(complete.matchAll(addresses))
    .filter((match) => match.index + match[0].length < complete.length)
    .map(([url]) => url.replace(/[).,;:!?\]]{1,20}$/, ""))
    .filter((url) => URL.canParse(url));
  return urls.find((url) => /oauth|authorize|device|login|signin|auth\./i.test(url)) ?? urls[0];
}

export function codePromptShown(output: string): boolean {
  // A sign-in address holds "response_type=code", which reads like such a prompt.
  const text = lastLines(stripTerminalControls(output), 4).join("\n").replace(addresses, "");
  return /(?:paste|enter|type).{0,40}(?:code|token)|authorization code.*[:>]\s*$/i.test(text);
}

/** Addresses are cut to their host, because the rest may hold a secret. */
export function outputTail(output: string): string {
  const text = lastLines(stripTerminalControls(output), 3).join("\n");
  return firstPart(
    text.replace(addresses, (url) => `https://${URL.parse(url)?.host ?? ""}/…`),
    400,
  );
}

export const lastLines = (text: string, count: number): readonly string[] =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(-count);
