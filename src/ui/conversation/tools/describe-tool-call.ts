/*
 * Turns a tool call into an icon, a phrase for the finished call, a phrase for the running one and
 * a short detail. describeToolCall tries the kinds of tools in a fixed order, and the first that
 * matches returns. The details come from strings picked out of the untyped input, with paths
 * shortened against the root folder. Where nothing usable is found, some kinds put a general word
 * in its place and others leave the detail empty. A tool that no branch knows is shown by its raw
 * name.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { isMcpToolName, parseMcpToolName } from "../../../shared/settings/mcp-names.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { describeComputerStep, isComputerTool } from "../../../shared/threads/computer-steps.ts";
import { patchHeaders, patchText } from "../../../shared/threads/patch-text.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools, editTools, toolNames } from "../../../shared/threads/tool-names.ts";
import {
  ChecklistIcon,
  FileIcon,
  GlobeIcon,
  HandIcon,
  type Icon,
  ImageIcon,
  MonitorIcon,
  PencilIcon,
  PlugIcon,
  SearchIcon,
  SparkIcon,
  TerminalIcon,
} from "../../base/controls/icons.tsx";
import { commandImagePaths } from "./command-images.ts";
import { describeBrowserCall } from "./describe-browser-call.ts";
import { pathsRelativeTo } from "./paths.ts";
import { collectInputStrings, firstInputString } from "./tool-input.ts";

/** One line that says what a call does. */
export interface ToolDescriptor {
  /**
   * A component, not an element: the caller draws it and sets its size.
   */
  readonly icon: Icon;
  /** Once the call has ended. */
  readonly verb: string;
  /** While it runs. */
  readonly active: string;
  /**
   * May be empty, and then the card leaves it out. It can hold text straight from the input, so
   * whoever shows it has to make hidden characters visible; ToolCard and PermissionPrompt do.
   */
  readonly detail: string;
}

/**
 * ToolCard asks this too, to draw such a call as a single line instead of a card.
 */
export const isSkillTool = (toolName: string): boolean => toolName === "skills" || toolName === "use_skill";
/**
 * An empty result means that no name was found; callers then choose a text without one.
 */
export const skillName = (input: unknown): string => firstInputString(input, ["name", "skill", "skillName"]);

/**
 * Counted in UTF-16 units, as slice does. The cut adds no ellipsis.
 */
const longestTask = 140;

/**
 * The order of the checks is part of the result: sets of names and exact names come before the
 * prefix browser_ and the MCP check, so a name that fits several takes the earliest. The item's
 * status plays no part in the choice of wording; both phrases are returned and the caller picks
 * one.
 */
export function describeToolCall(item: ToolItem, root: string | undefined): ToolDescriptor {
  const { toolName, input } = item;
  const describe = (icon: Icon, verb: string, active: string, detail = "") => ({
    icon,
    verb,
    active,
    detail,
  });
  // Gives an empty string when none of the keys holds a string, so callers can add a fallback with
  // ||.
  const listed = (keys: readonly string[]) =>
    pathsRelativeTo(root, collectInputStrings(input, keys)).join(", ");

  // The third argument asks for the finished wording, such as "Looked at the screen" against
  // "Looking at the screen". No detail is passed, as the phrase is already built from the input.
  if (isComputerTool(toolName)) {
    return describe(
      MonitorIcon,
      describeComputerStep(toolName, input, true),
      describeComputerStep(toolName, input),
    );
  }
  if (isSkillTool(toolName)) {
    // The name goes into both phrases and also into the detail, so "testing" gives "Skill:
    // testing" with the detail "testing".
    const name = skillName(input);
    return name
      ? describe(
          SparkIcon,
          translate("panel.thread.tool.skillNamed", { name }),
          translate("panel.thread.tool.skillLoadingNamed", { name }),
          name,
        )
      : describe(
          SparkIcon,
          translate("panel.thread.tool.skillsLoaded"),
          translate("panel.thread.tool.skillsLoading"),
        );
  }
  if (commandTools.has(toolName)) {
    // Shared by both results below: a command that makes an image differs only in its icon,
    // finished phrase and detail, and still reads as "Running command" while it runs.
    const active = translate("panel.thread.tool.commandActive");
    const images = commandImagePaths(item);
    // The image files replace the command text as the detail: "python plot.py > chart.png" is told
    // as "chart.png".
    if (images.length > 0) {
      const detail = pathsRelativeTo(root, images).join(", ");
      return describe(ImageIcon, translate("panel.thread.tool.imageCodeVerb"), active, detail);
    }
    // The && is for display: ["a", "b"] reads "a && b" here, while toolInputText puts each command
    // on a line of its own.
    const commands = collectInputStrings(input, ["command", "commands"]).join(" && ");
    return describe(
      TerminalIcon,
      translate("panel.thread.tool.commandVerb"),
      active,
      commands || translate("panel.thread.tool.commandFallbackDetail"),
    );
  }
  if (editTools.has(toolName)) {
    // The detail takes the first source that isn't empty: the files named in a patch, then a plain
    // path or file field, then a general word. This works because joining an empty list gives an
    // empty string.
    return describe(
      PencilIcon,
      translate("panel.thread.tool.editVerb"),
      translate("panel.thread.tool.editActive"),
      pathsRelativeTo(root, patchedFiles(input)).join(", ") ||
        listed(["path", "file"]) ||
        translate("panel.thread.tool.editFallbackDetail"),
    );
  }
  // Exact names only. A near miss such as read_file falls through to the checks below and ends as
  // a generic call.
  switch (toolName) {
    case toolNames.readFiles:
      return describe(
        FileIcon,
        translate("panel.thread.tool.readVerb"),
        translate("panel.thread.tool.readActive"),
        listed(["path", "paths", "file", "files"]) || translate("panel.thread.tool.readFallbackDetail"),
      );
    case toolNames.searchCodebase:
      return describe(
        SearchIcon,
        translate("panel.thread.tool.searchVerb"),
        translate("panel.thread.tool.searchActive"),
        collectInputStrings(input, ["query", "queries", "pattern"]).join(", ") ||
          translate("panel.thread.tool.searchFallbackDetail"),
      );
    case "take_screenshot":
      return describe(
        ImageIcon,
        translate("panel.thread.tool.screenshotVerb"),
        translate("panel.thread.tool.screenshotActive"),
      );
    case toolNames.proposePlan:
      return describe(
        ChecklistIcon,
        translate("panel.thread.tool.planVerb"),
        translate("panel.thread.tool.planActive"),
        firstInputString(input, ["title"]),
      );
    case toolNames.organizeFiles: {
      // Anything but an array counts as 0 moves. The entries aren't looked at, so [1, 2] reads "2
      // moves".
      const moves = isRecord(input) && Array.isArray(input.moves) ? input.moves : [];
      return describe(
        FileIcon,
        translate("panel.thread.tool.organizeVerb"),
        translate("panel.thread.tool.organizeActive"),
        translate("panel.thread.tool.organizeDetail", { count: moves.length }),
      );
    }
    case toolNames.requestUserTakeover:
      return describe(
        HandIcon,
        translate("panel.thread.tool.takeoverVerb"),
        translate("panel.thread.tool.takeoverActive"),
        firstInputString(input, ["reason"]),
      );
    case toolNames.spawnAgent:
      return describe(
        SparkIcon,
        translate("panel.thread.tool.subagentVerb"),
        translate("panel.thread.tool.subagentActive"),
        firstInputString(input, ["task"]).slice(0, longestTask),
      );
  }
  // Stands after the switch, so a name listed there would win over this prefix. An unknown browser
  // tool comes back with its own name as the verb.
  if (toolName.startsWith("browser_")) {
    const { verb, active, detail } = describeBrowserCall(toolName, input);
    return describe(GlobeIcon, verb, active, detail);
  }
  if (isMcpToolName(toolName)) {
    // A name can pass isMcpToolName and still not parse: mcp____x then shows "mcp" as the server
    // and the whole name as the tool. In a name that parses, later underscores stay with the tool:
    // mcp__a__b__c gives a and b__c.
    const { serverName: server, toolName: tool } = parseMcpToolName(toolName) ?? {
      serverName: "mcp",
      toolName,
    };
    return describe(
      PlugIcon,
      translate("panel.thread.tool.mcpVerb", { server }),
      translate("panel.thread.tool.mcpActive", { server }),
      tool,
    );
  }
  return describe(SparkIcon, toolName, translate("panel.thread.tool.genericRunning", { name: toolName }));
}

/**
 * Tries patchText first and reads the input or patch field only if that gives nothing. Move
 * headers are dropped, so their paths don't appear in the list of edited files.
 */
const patchedFiles = (input: unknown): readonly string[] =>
  patchHeaders(patchText(input) || firstInputString(input, ["input", "patch"]))
    .filter(({ action }) => action !== "Move")
    .map(({ path }) => path);
