/** One short phrase for each step that an agent takes on the person's computer. */
import { isRecord } from "../is-record.ts";
import { translate } from "../texts/translate.ts";
import { computerTools, toolNames } from "./tool-names.ts";

const lookingTools: ReadonlySet<string> = new Set([toolNames.computerScreenshot, toolNames.computerState]);

export const isComputerTool = (toolName: string): boolean =>
  computerTools.has(toolName) || lookingTools.has(toolName);

/**
 * The literal types let the compiler check the text keys that are built from these names.
 */
const pointerSteps = ["click", "double_click", "right_click", "type", "key", "scroll", "drag"] as const;
const actions = [...pointerSteps, "move", "wait"] as const;
const inAppSteps = [...pointerSteps, "menu"] as const;
const longestTitle = 90;

/**
 * Each field is read as trimmed text, and one that is missing or no text reads as empty. The
 * phrase then falls back to a more general one, so malformed input still gives a phrase. `isDone`
 * only changes the group of keys.
 */
export function describeComputerStep(toolName: string, input: unknown, isDone = false): string {
  const step = isDone ? "core.computerStep.done" : "core.computerStep";
  const fields = isRecord(input) ? input : {};
  const text = (name: string) => textOf(fields[name]);
  const app = appDisplayName(text("app"));
  switch (toolName) {
    case toolNames.computerScreenshot:
      return translate(`${step}.looking`);
    case toolNames.openOnComputer: {
      const site = siteLabel(text("target"));
      if (site && app) return translate(`${step}.openingUrlIn`, { site, app });
      if (site) return translate(`${step}.openingUrl`, { site });
      return app ? translate(`${step}.opening`, { app }) : translate(`${step}.openingGeneric`);
    }
    case toolNames.computerScript: {
      const title = text("title").replace(/\s+/g, " ");
      // The ellipsis counts towards the limit: of 91 characters, 89 stay and the result has 90. A
      // title is shown as the input has it, in the same words whether the step is done or not.
      if (title.length > longestTitle) return `${title.slice(0, longestTitle - 1)}…`;
      return title || translate(`${step}.script`);
    }
    case toolNames.runApplescript: {
      const target = appleScriptTarget(text("script"));
      return target ? translate(`${step}.controlling`, { app: target }) : translate(`${step}.script`);
    }
    case toolNames.computerApps: {
      const opened = appDisplayName(text("open"));
      return opened ? translate(`${step}.opening`, { app: opened }) : translate(`${step}.listingApps`);
    }
    case toolNames.computerState:
      return app ? translate(`${step}.lookingAt`, { app }) : translate(`${step}.looking`);
    case toolNames.computerAct: {
      const kind = firstRealStep(fields.steps);
      // A kind is named only together with its app; without an app the general working phrase is
      // used.
      if (kind && app) return translate(`${step}.inApp.${kind}`, { app });
      return app ? translate(`${step}.controlling`, { app }) : translate(`${step}.working`);
    }
    case toolNames.computerAction: {
      // Searching the list, instead of using the text itself, keeps an unknown action from
      // becoming part of a key.
      const action = actions.find((known) => known === text("action"));
      return action ? translate(`${step}.action.${action}`) : translate(`${step}.working`);
    }
    default:
      return translate(`${step}.working`);
  }
}

const textOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

function firstRealStep(steps: unknown): (typeof inAppSteps)[number] | undefined {
  // Waiting and activating are passed over, so a wait followed by "set_value" reads as "type". A
  // record without an action gives an empty text, which ends the search and names no kind.
  const first = (Array.isArray(steps) ? steps : [])
    .filter(isRecord)
    .map((step) => textOf(step.action))
    .find((action) => action !== "wait" && action !== "activate");
  return first === "set_value" ? "type" : inAppSteps.find((kind) => kind === first);
}

const fillerWords: ReadonlySet<string> = new Set(
  "com org net io dev app apps co ai core desktop mac macos client beta inc www".split(" "),
);

/** "com.apple.Safari" reads "Safari"; a name that is no dotted identifier stays as it is. */
export function appDisplayName(text: string): string {
  const name = text.trim();
  // A name with a space, or without a dot, is returned here unchanged.
  if (!/^[a-z\d-]+(\.[a-z\d-]+)+$/i.test(name)) return name;
  // Searched from the end: "com.example.editor.desktop" skips "desktop" and gives "Editor". If all
  // parts are filler words, the whole name is kept.
  const last = name.split(".").findLast((part) => !fillerWords.has(part.toLowerCase())) ?? name;
  return last.charAt(0).toUpperCase() + last.slice(1);
}

/** The host of a web address, the file name of a path. */
function siteLabel(target: string): string {
  const address = URL.canParse(target) ? new URL(target) : undefined;
  // A Windows path such as "C:\a" parses as an address too, with the protocol "c:", so the
  // protocol decides. The host keeps its port.
  if (address && /^https?:$/.test(address.protocol)) return address.host.replace(/^www\./, "");
  // Empty parts are skipped, so "/a/b/" gives "b"; "/" has no other parts and is returned whole.
  return target.split(/[/\\]/).findLast(Boolean) ?? target;
}

/**
 * Only the first match counts, and a name of more than 60 characters doesn't match.
 */
const appleScriptTarget = (script: string): string =>
  /\btell\s+application\s+"([^"]{1,60})"/i.exec(script)?.[1] ?? "";
