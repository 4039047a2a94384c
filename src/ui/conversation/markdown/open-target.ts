import { createContext } from "react";
import { translate } from "../../../shared/texts/translate.ts";

export interface OpenTarget {
  /** Opens a web address or a path, and returns whether that worked. */
  open(target: string): Promise<boolean>;
  /** The same for what an agent has named: what lies on this computer opens only after the person has said so. */
  openNamed(target: string): void;
  /** The task's working folder, if it is on this computer. */
  readonly root?: string | undefined;
}

/** For everything inside one conversation. */
export const OpenTargetContext = createContext<OpenTarget>({
  open: async () => false,
  openNamed: () => undefined,
});

const localPath = /^(?:~\/|\/(?:Users|Volumes|private|tmp|Applications|opt|var|home)\/)\S+$/;
const address = /^(?:https?|file):\/\/\S+$/i;

export const isWebAddress = (target: string): boolean => /^https?:\/\//i.test(target);

/** The whole text is one path or address, so that code which says nothing else can be opened. */
export const isTarget = (text: string): boolean => localPath.test(text) || address.test(text);

export function fileUrlToPath(target: string): string {
  if (!/^file:\/\//i.test(target) || !URL.canParse(target)) return target;
  try {
    return decodeURIComponent(new URL(target).pathname);
  } catch {
    return target;
  }
}

/**
 * The file of the working folder that a link names: relative, as in "src/a.ts#L12" and "src/a.ts:12:5", or by
 * its whole path if that comes with a line. Undefined for any other address.
 */
export function projectFileOf(
  address: string,
  root?: string,
): { readonly path: string; readonly line?: number } | undefined {
  const [, path = "", afterColon, afterHash] =
    /^([^#?]*?)(?::(\d+)(?:[:-]\d+)?)?(?:[#?](?:L(\d+))?.*)?$/.exec(address) ?? [];
  const line = Number(afterColon ?? afterHash);
  if (line && root && path.startsWith(`${root}/`)) return { path: path.slice(root.length + 1), line };
  if (/^(?:[a-z][a-z\d+.-]*:|[/#]|~\/|$)/i.test(path)) return undefined;
  return { path: path.replace(/^\.\//, ""), ...(line && { line }) };
}

export const openTitle = (target: string): string =>
  isWebAddress(target) ? target : translate("panel.thread.openPathTitle", { path: fileUrlToPath(target) });
