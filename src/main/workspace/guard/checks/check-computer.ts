/** Checks for opening things on the computer and for controlling its programs. */
import { extname } from "node:path";
import type { PlainMessageKey } from "../../../../shared/texts/message-types.ts";
import { computerTools, toolNames } from "../../../../shared/threads/tool-names.ts";
import { pathInAddress } from "../paths/file-address.ts";
import { isProtected, sensitivePaths } from "../paths/guarded-paths.ts";
import { executableExtensions, isExecutableFile } from "../paths/special-files.ts";
import { allow, allowFor, ask, askFor, denyFor, type PermissionDecision } from "../permission.ts";
import { fullPath } from "../place.ts";
import type { Check, GuardedCall } from "../tool-call.ts";
import { chordsOf, closesOrDeletes, isTerminalReturn, pressesReturn } from "./chord-meanings.ts";
import {
  type ComputerStep,
  isHarmlessReturn,
  isSimpleLocalApp,
  isTerminalApp,
  menuItemOf,
  riskyButtonWords,
  riskyMenuWords,
  sendButtonWords,
  sendMenuWords,
  stepsOf,
  textOf,
} from "./computer-steps.ts";

/**
 * The whole text must be one address: a space in it makes the target count as something other than
 * a web address.
 */
const isWebAddress = (text: string): boolean => /^https?:\/\/\S+$/i.test(text);
const withoutAppEnding = (name: string): string => name.replace(/\.app\/?$/i, "");

/**
 * Answers only for calls that open something. An empty `open` gives undefined, which leaves the
 * call to other checks, while `open_on_computer` is judged even when its target is empty, since it
 * may name just an app.
 */
export const openOnComputer: Check = (call) => {
  const { tool, fields, mode } = call;
  if (tool === toolNames.openOnComputer)
    return judgeOpening(textOf(fields.target).trim(), textOf(fields.app).trim(), call);
  // The helper opens programs and files as well as apps.
  const target = tool === toolNames.computerApps ? textOf(fields.open).trim() : "";
  if (target === "") return undefined;
  const decision = judgeOpening(target, "", call);
  // A denial is kept and full access is left alone. In the other modes a terminal app becomes a
  // strict question, even where the general judgement would have allowed it.
  const opensTerminal =
    decision.action !== "deny" && mode !== "full" && isTerminalApp(withoutAppEnding(target));
  return opensTerminal ? strict("core.permissions.ask.openApp") : decision;
};

/**
 * Only smart approval asks about single steps: in the other modes the person has approved the whole call, or
 * allows everything.
 */
export const stepsOfAllowedCalls: Check = (call) => {
  // In auto mode the steps are left to the `computer` check, which judges them one by one.
  if (!call.options.isStepOfAllowedCall || call.mode === "auto" || call.changesNothing) return undefined;
  const openings = stepsOf(call.input).filter(({ action }) => action === "open");
  const decisions = openings.map(({ target }) => judgeOpening(textOf(target).trim(), "", call));
  // Only a denial still counts here. A question from `judgeOpening` is treated as answered,
  // because the call as a whole was allowed.
  return decisions.find(({ action }) => action === "deny") ?? allow;
};

/**
 * The order matters: protected data is refused before any mode is looked at, plan mode refuses the
 * rest, and full access is granted only after both. What remains is sorted into things that run,
 * which always need a strict question, and plain files or apps, which auto mode may open by
 * itself.
 */
function judgeOpening(target: string, app: string, call: GuardedCall): PermissionDecision {
  const { mode, options, place } = call;
  const isAuto = mode === "auto";
  const isWeb = isWebAddress(target);
  const inAddress = pathInAddress(target);
  const localPath = isWeb ? "" : (inAddress ?? target);
  // For a web address `localPath` is empty, and the tests below skip the path in that case.
  const named = { path: fullPath(localPath, place), isPattern: false };
  if (localPath !== "" && isProtected(named, options.protectedPaths ?? [], place)) {
    return denyFor("core.permissions.deny.protectedDataDir");
  }
  if (mode === "plan") return denyFor("core.permissions.deny.planNoAppControl");

  const isBundle = /^(?:\/System)?\/Applications\/(?:[^/]+\/)?[^/]+\.app\/?$/i.test(localPath);
  // A bare word such as "Notes" may name an app, and so may a bundle in an Applications folder.
  // With a separate `app` given, the target is something to open in that app and not an app
  // itself.
  const isAppByName = app === "" && (isBundle || /^[\p{L}\p{N} _-]+$/u.test(target));
  const appName = isAppByName ? withoutAppEnding(localPath.split("/").filter(Boolean).at(-1) ?? target) : app;
  const isProgram = localPath !== "" && isExecutableFile(named.path, place);
  // A bare word can also be the name of an executable file in the working folder. Such a target is
  // not allowed here and reaches the strict question below as a program.
  if (isAppByName && (isBundle || !isProgram) && !isTerminalApp(appName) && (isAuto || mode === "full")) {
    return allow;
  }
  if (mode === "full") return allowFor("core.permissions.allow.fullAccess");

  // Addresses with any other scheme are handed to whichever program is registered for them, so
  // they are treated like something that runs.
  const isOtherAddress = /^[a-z][a-z\d+.-]*:/i.test(target) && !isWeb && inAddress === undefined;
  // Final slashes are removed and case is ignored, so "Tool.APP/" is recognised as well as
  // "tool.app".
  const runs =
    executableExtensions.has(extname(localPath.replace(/\/+$/, "")).toLowerCase()) ||
    /\.app(?:\/|$)/i.test(localPath) ||
    /\.app$/i.test(app) ||
    isOtherAddress ||
    isProgram;
  if (runs) return { ...askFor("core.permissions.ask.openExecutable"), strict: true };
  if (!isAuto) return ask;
  const isHarmlessApp = app === "" || !isTerminalApp(app);
  const isHarmlessFile = localPath === "" || !sensitivePaths(place)(named);
  // A call with neither target nor app is never allowed by this line and ends in a question.
  if (isHarmlessApp && isHarmlessFile && (target !== "" || app !== "")) return allow;
  return askFor(app === "" ? "core.permissions.ask.openLocalFile" : "core.permissions.ask.openApp");
}

/**
 * Judges the control of programs. Outside auto mode there is one question for the whole call,
 * while auto mode looks at the single action or at each step and allows what raises no objection.
 */
export const computer: Check = (call) => {
  const { mode, tool, fields, input } = call;
  if (!computerTools.has(tool)) return undefined;
  // What it opens has been judged already.
  if (tool === toolNames.computerApps) return allow;
  if (mode !== "auto") return ask;
  if (tool === toolNames.computerAction)
    return judgeAction(fields, call.place.platform === "darwin") ?? allow;
  const steps = tool === toolNames.computerAct ? stepsOf(input) : [];
  // Steps without objection give undefined and drop out of the list. The searches below then run
  // from the hardest answer to the mildest: a denial, a strict question, a question that may not
  // be reviewed, and last one that may. With a message sent in step 1 and a risky button in step
  // 3, the strict answer for step 3 wins.
  const decisions = steps.flatMap((_, index) => judgeStep(steps, index, call) ?? []);
  // One answer covers all steps, so the reviewer or a plan may give it only if they may for each of them.
  return (
    decisions.find(({ action }) => action === "deny") ??
    decisions.find(({ strict }) => strict) ??
    decisions.find(({ review }) => !review) ??
    decisions[0] ??
    allow
  );
};

const lineBreak = /[\r\n]/;

/** One action at a place on the screen: what it acts on isn't known, only what is typed. */
function judgeAction({ action, text, keys }: ComputerStep, isMac: boolean): PermissionDecision | undefined {
  // Typing "yes" followed by a line break does the same as pressing Enter, so it raises the same
  // question.
  if (action === "type" && lineBreak.test(textOf(text)))
    return askFor("core.permissions.ask.submitWithEnter");
  if (action !== "key") return undefined;
  const chords = chordsOf({ keys });
  if (chords.some(closesOrDeletes)) return askFor("core.permissions.ask.closeOrDeleteShortcut");
  // The platform is passed on because what counts as Return in a terminal differs between systems.
  return chords.some((chord) => pressesReturn(chord) || isTerminalReturn(chord, isMac))
    ? askFor("core.permissions.ask.submitWithEnter")
    : undefined;
}

/**
 * Gives undefined for a step that needs no question. It takes the whole list and an index because
 * a Return is judged together with the steps around it.
 */
function judgeStep(
  steps: readonly ComputerStep[],
  index: number,
  call: GuardedCall,
): PermissionDecision | undefined {
  const step = steps[index] ?? {};
  const app = textOf(call.fields.app);
  switch (step.action) {
    case "open": {
      const decision = judgeOpening(textOf(step.target).trim(), "", call);
      // An allowed opening is turned into undefined, since the caller would otherwise rank it
      // among the objections.
      return decision.action === "allow" ? undefined : decision;
    }
    case "type":
    case "set_value": {
      // Both fields are read for both actions, so it doesn't matter which of them carries the line
      // break.
      const sends = lineBreak.test(textOf(step.text)) || lineBreak.test(textOf(step.value));
      return sends && !isSimpleLocalApp(app) ? reviewed("core.permissions.ask.submitWithEnter") : undefined;
    }
    case "key": {
      const chords = chordsOf(step);
      // Tested before Return, so a step that holds both kinds of chord gets the strict answer.
      if (chords.some(closesOrDeletes)) return strict("core.permissions.ask.closeOrDeleteShortcut");
      return chords.some(pressesReturn) && !isHarmlessReturn(app, steps, index)
        ? reviewed("core.permissions.ask.submitWithEnter")
        : undefined;
    }
    case "click":
    case "double_click":
    case "perform": {
      const label = textOf(step.label);
      // The risky words go first: a label found in both lists must not end up as the milder,
      // reviewable question.
      if (riskyButtonWords.isIn(label)) return strict("core.permissions.ask.riskyButton");
      return sendButtonWords.isIn(label) ? reviewed("core.permissions.ask.riskyButton") : undefined;
    }
    case "go":
      return /^https?:\/\//i.test(textOf(step.url))
        ? undefined
        : askFor("core.permissions.ask.openLocalFile");
    case "menu": {
      const item = menuItemOf(step);
      if (!riskyMenuWords.isIn(item)) return undefined;
      // The item is tested again without its first sending word. If it is still risky, it does
      // more than send, and the question becomes strict.
      const onlySends = sendMenuWords.isIn(item) && !riskyMenuWords.isIn(sendMenuWords.withoutFirst(item));
      return onlySends
        ? reviewed("core.permissions.ask.riskyMenuItem")
        : strict("core.permissions.ask.riskyMenuItem");
    }
    default:
      return undefined;
  }
}

const strict = (reason: PlainMessageKey): PermissionDecision => ({ ...askFor(reason), strict: true });
const reviewed = (reason: PlainMessageKey): PermissionDecision => ({ ...askFor(reason), review: true });
