import { translate } from "../../../shared/texts/translate.ts";

const address =
  /^https:\/\/((?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+[a-z]{2,63})\/([\w.-]+)\/([\w.-]+)\/pull\/(\d{1,9})\/?$/i;

export interface PullRequestAddress {
  readonly host: string;
  readonly owner: string;
  readonly repository: string;
  readonly number: number;
  /** The same in full, as `gh` takes it. */
  readonly url: string;
}

export function readAddress(text: string): PullRequestAddress | undefined {
  const [, host = "", owner = "", repository = "", digits] = address.exec(text.trim()) ?? [];
  const number = Number(digits);
  const url = `https://${host.toLowerCase()}/${owner}/${repository}/pull/${digits}`;
  return number > 0 ? { host: host.toLowerCase(), owner, repository, number, url } : undefined;
}

/** Returns a pull request's number or URL as `gh` accepts it; undefined if it is neither. */
export function readTarget(target: number | string): string | undefined {
  const text = String(target).trim();
  if (/^\d{1,9}$/.test(text) && Number(text) > 0) return String(Number(text));
  return readAddress(text)?.url;
}

export function requireTarget(target: number | string): string {
  const read = readTarget(target);
  if (!read) throw new Error(translate("core.pr.errors.invalidTarget"));
  return read;
}

/** The first one in a longer text. */
export const findAddress = (text: string): string | undefined => /https:\/\/\S+?\/pull\/\d+/i.exec(text)?.[0];
