import { translate } from "../../../shared/texts/translate.ts";

export interface ApprovalTargets {
  /** The first places by name, then how many more there are; empty when none was found. */
  readonly text: string;
  readonly count: number;
}

const start = String.raw`(?:~|\$HOME|/(?:Users|home)/[^/\s"'$;|&()]+|/Volumes|/tmp|/private)`;
const paths = new RegExp(
  [
    // A quoted path may hold blanks.
    String.raw`(["'])(${start}(?:/[^"'\n]*)?)\1`,
    String.raw`(?<![\w./~-])(${start}(?:/(?:\\.|[^\s"'$;|&()\\])+)*)`,
  ].join("|"),
  "g",
);
const ownFolder = /\/(?:\.Trash|\.tavrino|\.orvaneai)(?!\w)|AGENTS\.md$/;
const namedPlaces = 3;

/**
 * The places in the home folder and on other volumes that a command names. A deletion is told by its
 * outermost folders, any other command by where exactly it acts.
 */
export function approvalTargets(command: string, keep: "outermost" | "innermost"): ApprovalTargets {
  const found = Array.from(command.matchAll(paths), ([, , quoted, plain = ""]) =>
    (quoted ?? plain.replace(/\\(.)/g, "$1"))
      .replace(/^(?:\$HOME|\/(?:Users|home)\/[^/]+)/, "~")
      .replace(/\/+$/, ""),
  );
  const unique = [...new Set(found)].filter((path) => path.length > 1 && !ownFolder.test(path));
  const isBelow = (path: string, folder: string) => path.startsWith(`${folder}/`);
  const kept = unique.filter((path) =>
    unique.every((other) => !(keep === "innermost" ? isBelow(other, path) : isBelow(path, other))),
  );
  const names = kept.slice(0, namedPlaces).join(", ");
  const more = kept.length - namedPlaces;
  const text = more > 0 ? `${names} ${translate("panel.thread.approval.andMore", { count: more })}` : names;
  return { text, count: kept.length };
}
