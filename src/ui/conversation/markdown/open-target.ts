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

/** The file that a relative link such as "src/a.ts#L12" names; undefined for any other address. */
export function projectFileOf(
  address: string,
): { readonly path: string; readonly line?: number } | undefined {
  if (/^(?:[a-z][a-z\d+.-]*:|[/#]|~\/)/i.test(address)) return undefined;
  const [, path = "", line] = /^(?:\.\/)?([^#?]*)(?:#L(\d+))?/.exec(address) ?? [];
  return { path, ...(line && { line: Number(line) }) };
}

export const openTitle = (target: string): string =>
  isWebAddress(target) ? target : translate("panel.thread.openPathTitle", { path: fileUrlToPath(target) });
