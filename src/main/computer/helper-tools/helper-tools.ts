/*
 * Builds the four tools with which an agent lists applications, reads a window, acts in it or runs
 * a script against it. Each call joins the shared parts with its own context into one `ToolUse`,
 * and hands that to the functions that do the work. The scales and hints are created once for all
 * four tools: a picture taken by one tool decides how another converts coordinates later, and a
 * note given by one is not repeated by another in that session. The descriptions are part of the
 * behaviour, since the model chooses its calls by them.
 */
import { z } from "zod";
import type { AgentTool, ToolContext } from "../../../agent/tool.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import { platformWord } from "../platform-word.ts";
import { type ComputerScriptResult, runComputerScript, type ScriptOptions } from "../script/run-script.ts";
import { computerScriptGuide } from "../script/script-guide.ts";
import { act } from "./act.ts";
import { AppHints } from "./app-hints.ts";
import { readWindowState, WindowScales } from "./read-window.ts";
import { formatAppList, launchApp, listComputerApps, targetIn } from "./running-apps.ts";
import { ScriptCalls } from "./script-calls.ts";
import { stepFields } from "./steps.ts";
import { findAllowedApp, type ToolUse } from "./tool-use.ts";

/**
 * What the caller supplies. The scales and hints are absent because the factory below makes them
 * itself, which ensures that all its tools use the same ones.
 */
export interface HelperToolParts extends Pick<ToolUse, "helper" | "gate" | "rememberThumbnail"> {
  readonly platform: Platform;
  readonly sandbox: ScriptOptions["sandbox"];
  /**
   * Used by the script tool alone; the other tools reach the machine through the helper.
   */
  openLink(address: string): Promise<void>;
}

type BeginUse = (context: ToolContext) => ToolUse;

/** The tools with which an agent works in other applications by their element trees. All tasks share them. */
export function createHelperMachineTools(parts: HelperToolParts): readonly AgentTool[] {
  const { helper, gate, rememberThumbnail } = parts;
  // Built once per set of tools, not per call. New scales for each call would lose the link
  // between a screenshot and the steps that use its coordinates.
  const shared = { helper, gate, rememberThumbnail, scales: new WindowScales(), hints: new AppHints() };
  // The context is spread last, so its fields would win over a shared part of the same name.
  const beginUse: BeginUse = (context) => ({ ...shared, ...context });
  return [appsTool, stateTool, actTool, scriptTool].map((create) => create(parts, beginUse));
}

/**
 * Example names for the model, by platform. A platform without an entry gets the program names
 * written in `windowFields`.
 */
const appExamples: { readonly [Name in Platform]?: string } = {
  win32: 'program name, e.g. "Notepad", "Microsoft Edge", "msedge", "calculatorapp"',
  darwin: 'bundle id, e.g. "Safari", "Notes", "com.apple.finder"',
};

/**
 * Spread into the inputs of the state and act tools, so that both name a window in the same way. A
 * missing window number is later taken as 0, the front window.
 */
const windowFields = (platform: Platform) => ({
  app: z
    .string()
    .describe(`App name or ${appExamples[platform] ?? 'program name, e.g. "Firefox", "mousepad"'}.`),
  window: z.number().optional().describe("Window number from computer_apps (0 = the app's front window)."),
});

const appsTool = ({ platform }: HelperToolParts, beginUse: BeginUse) =>
  defineTool({
    name: toolNames.computerApps,
    description:
      `List the apps running on the user's ${platformWord(platform)} and their windows. With \`open\`, first opens ` +
      "(or brings up) that app by name, bundle id or path. Start every computer task here to find the app and window " +
      "to work in.",
    input: z.object({
      open: z.string().optional().describe("Optional app to open first (name, bundle id or path)."),
    }),
    async execute({ open = "" }, context) {
      const use = beginUse(context);
      // A blank name counts as none. The launch is awaited before the listing, so that the list is
      // taken after the app was asked to open.
      if (open.trim() !== "") await launchApp(use, open.trim());
      // An empty list formats to an empty string, which `||` replaces with a sentence the model
      // can understand.
      return formatAppList(await listComputerApps(use)) || "(no app has an open window)";
    },
  });

const stateTool = ({ platform }: HelperToolParts, beginUse: BeginUse) =>
  defineTool({
    name: toolNames.computerState,
    description:
      "Read one app window as a numbered accessibility tree: buttons, links, fields, menus, text, with their values " +
      "and the actions they support. Act on elements by these numbers with computer_act. Set screenshot to also get " +
      "a picture of the window (use it when layout, images or canvas content matter, or when the tree does not show " +
      "what you need); give computer_act the x/y you see in it; they are converted to the window for you.",
    input: z.object({
      ...windowFields(platform),
      screenshot: z.boolean().optional().describe("Also return a picture of the window. Default false."),
      max_elements: z.number().optional().describe("Most elements to list (default 350, up to 1500)."),
      full: z
        .boolean()
        .optional()
        .describe(
          "The whole tree even when only a little changed since the last read. Default false: only the changes.",
        ),
    }),
    async execute({ app: name, window = 0, screenshot, max_elements: maxElements, full }, context) {
      const use = beginUse(context);
      // The application is found and judged before anything of its window is read, so a refused
      // one reveals no content.
      const app = await findAllowedApp(use, name);
      // Leaving out `full` asks for a diff, so an ordinary repeated reading lists just the
      // changes; `full: true` turns that off.
      const blocks = await readWindowState(use, targetIn(app, window), {
        screenshot,
        maxElements,
        diff: !full,
      });
      return use.hints.prepend(blocks, use.sessionId, app);
    },
  });

/**
 * Split at single spaces to form the allowed values, so a doubled space would add an empty action.
 * A new action also needs handling where steps are run, and a mention in the tool's description.
 */
const actions =
  "click double_click right_click set_value type paste select_text key scroll drag perform activate menu wait";

/**
 * One flat shape serves all actions, so the schema does not tie a field to its action. `path`
 * comes after the spread in order to replace the shared description.
 */
const actStep = z.object({
  action: z.enum(actions.split(" ")),
  ...stepFields,
  direction: z.enum(["up", "down", "left", "right"]).optional(),
  path: stepFields.path.describe('For menu: the menu bar path, e.g. ["File", "Export…"].'),
});

/** Some models write null for the fields that a step doesn't use. */
function withoutNullsInSteps(input: unknown): Readonly<Record<string, unknown>> {
  // Something that is not an object becomes an empty one, so the schema reports the missing
  // fields.
  if (!isRecord(input)) return {};
  // An optional field may be absent but not null, so {action: "click", x: 10, element: null}
  // becomes {action: "click", x: 10}. Just the step's own fields are looked at; a step that is not
  // an object is passed on for the schema to reject.
  const withoutNulls = (step: unknown) =>
    isRecord(step) ? Object.fromEntries(Object.entries(step).filter(([, value]) => value !== null)) : step;
  // Nulls outside the steps stay, and so does a `steps` value that is not an array.
  return Array.isArray(input.steps) ? { ...input, steps: input.steps.map(withoutNulls) } : input;
}

const actTool = ({ platform }: HelperToolParts, beginUse: BeginUse) =>
  defineTool({
    name: toolNames.computerAct,
    description:
      "Do one or more steps in an app window, then get its updated tree. Steps run in order and stop at the first " +
      "failure. Actions: click, double_click, right_click (element number, or x/y read from the latest screenshot of " +
      "the window), set_value (replace a field's text: element + value), type (text into the focused field or into " +
      "element; goes in through accessibility without taking the screen when the field allows), paste (put long or " +
      "multi-line text into element or the focused field at once), select_text (element + text: select that part of " +
      `the field's text, or all of it with empty text), key (a key or chord such as "return", "tab", "cmd+a", ` +
      '"down"), scroll (direction up/down/left/right, amount in lines, at an element or x/y or the window centre), ' +
      'drag (x/y to to_x/to_y), perform (an action listed for the element, e.g. "ShowMenu", "Expand", "close tab"), ' +
      "activate (bring the window to the front), wait (seconds). Element numbers come from computer_state or " +
      "computer_act results and stay the same while the element is on screen; results after the first read list only " +
      "what changed. Each step waits until the window stops changing, so never add wait steps for ordinary clicks or " +
      "page loads. Prefer element numbers over coordinates and set_value over typing. To load a web address in a " +
      'browser window use the steps key "cmd+l", type the address, key "return": that runs without asking, while ' +
      "Return after other text asks the person.",
    input: z.object({
      ...windowFields(platform),
      steps: z.array(actStep).min(1),
      screenshot: z
        .boolean()
        .optional()
        .describe("Also return a picture of the window after the steps. Default false."),
    }),
    normalize: withoutNullsInSteps,
    // The steps, the reading afterwards and the wording of failures are all handled in `act`.
    execute: (request, context) => act(beginUse(context), request),
  });

const scriptTool = ({ platform, sandbox, openLink }: HelperToolParts, beginUse: BeginUse) =>
  defineTool({
    name: toolNames.computerScript,
    description:
      `Drive the ${platformWord(platform)} with a short JavaScript program instead of one call per step: find ` +
      "elements, click, type, use menus and keyboard shortcuts, wait for things to appear, check results and branch, " +
      `all in one call. Best for any task of more than two or three steps. ${computerScriptGuide}`,
    input: z.object({
      title: z
        .string()
        .describe(
          "A short noun phrase in the person's language naming what the script does, without a verb tense, because " +
            `it is shown in the chat both while it runs and after (e.g. "Notes'ta yeni not", "128 × 37 hesabı ve ` +
            'sonuç kontrolü").',
        ),
      code: z.string().describe("Body of an async function. Return what you need to see next."),
    }),
    // The title is only shown, so a script without one still runs.
    normalize: (input) => ({ title: "", code: "", ...(isRecord(input) && input) }),
    // The title is not read here, as it plays no part in running the code.
    async execute({ code }, context) {
      // New for each run, because it gathers the hint lines and pictures that belong to this
      // result.
      const calls = new ScriptCalls(openLink);
      // Each call from the script gets its own use, in which the signal passed along with the call
      // replaces the one from the context. The sandbox itself listens to the context's signal.
      const result = await runComputerScript(
        code,
        (call, args, signal) => calls.answer(beginUse({ ...context, signal }), call, args),
        { sandbox, signal: context.signal },
      );
      // Without log lines the array is empty, so the joined text has no bare "Log:" heading or
      // extra gap.
      const log = result.logs.length > 0 ? [`Log:\n${result.logs.join("\n")}`] : [];
      // The outcome comes last, after the hints and the log, for success and failure alike.
      const text = [...calls.hintLines, ...log, describeOutcome(result)].join("\n\n");
      // A failure can carry no pictures.
      if (!result.ok && calls.pictures.length === 0) throw new ComputerHelperError(text);
      // Also reached by a failed script that took pictures: it returns normally so the pictures
      // get through, and the text tells of the failure.
      return [{ type: "text", text }, ...calls.pictures];
    },
  });

/**
 * Counted in characters of the JSON text, including its quotes and indentation, but without the
 * "Returned: " in front.
 */
const longestValue = 24_000;

function describeOutcome(result: ComputerScriptResult): string {
  if (!result.ok) return `The script failed after ${result.calls} call(s): ${result.error}`;
  // `JSON.stringify` gives undefined for undefined or a function, so a script without a return
  // value reaches the fallback text.
  const value = JSON.stringify(result.value, null, 1) ?? "(nothing returned)";
  // The cut can fall in the middle of the JSON, so the shortened text is for reading and may not
  // parse.
  return `Returned: ${value.length > longestValue ? `${value.slice(0, longestValue)}… (cut; return less)` : value}`;
}
