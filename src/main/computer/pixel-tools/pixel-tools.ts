/*
 * Assembles the tools for working by picture: looking at the screen, acting on it, opening things
 * and, on a Mac, running scripts. The parts passed to createPixelTools are shared, so the picture
 * taken by the screenshot tool is the one whose pixels the action tool converts. Opening and
 * scripting do not depend on a picture.
 */
import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { platformWord } from "../platform-word.ts";
import { runOsascript } from "../systems/macos/automation.ts";
import type { RunProcess } from "../systems/run-process.ts";
import { type ActionParts, actionTool } from "./action-tool.ts";

/**
 * run is needed by the AppleScript tool alone; the other tools reach the desktop through system.
 */
export interface PixelToolParts extends ActionParts {
  readonly run: RunProcess;
}

/** The tools with which an agent works by the picture of the screen. */
export function createPixelTools(parts: PixelToolParts): readonly AgentTool[] {
  // An empty array keeps the script tool off the list on other platforms, so the model is never
  // offered it there.
  const appleScript = parts.platform === "darwin" ? [appleScriptTool(parts.run)] : [];
  return [screenshotTool(parts), actionTool(parts), openTool(parts), ...appleScript];
}

/**
 * Takes no input. The model calls it first because the action tool refuses coordinates until a
 * picture exists.
 */
const screenshotTool = ({ platform, system, screenshots }: PixelToolParts) =>
  defineTool({
    name: toolNames.computerScreenshot,
    description:
      `See the user's ${platformWord(platform)} screen (main display) as an image. Use it before computer_action: ` +
      "coordinates for clicks are in this image's pixels. For web pages, prefer the built-in browser tools " +
      "(browser_*), which are faster and exact.",
    input: z.object({}),
    execute(_input, { signal }) {
      // An optional method: systems without it go straight to the picture.
      system.prepareInput?.();
      return screenshots.take("Ekran", signal);
    },
  });

/**
 * Platforms without an entry, Linux among them, fall back to "Firefox" in the description below.
 */
const appExamples: { readonly [Name in Platform]?: string } = {
  win32: '"msedge" or "notepad"',
  darwin: '"Safari"',
};

/**
 * The ms-settings scheme is offered on Windows only, as it is Windows that understands it.
 */
const openTool = ({ platform, system }: PixelToolParts) =>
  defineTool({
    name: toolNames.openOnComputer,
    description:
      `Open something on the user's ${platformWord(platform)}: a URL (http/https/file` +
      `${platform === "win32" ? "/ms-settings" : ""}), a file or folder path, or an application by name (e.g. app: ` +
      `${appExamples[platform] ?? '"Firefox"'}, optionally with target). Use this to show the user a finished result ` +
      "in their own apps. For browsing as part of a task, use the built-in browser tools instead.",
    input: z.object({
      target: z.string().optional().describe("URL or absolute path to open."),
      app: z.string().optional().describe("Application name to open, or to open the target with."),
    }),
    // Blank strings count as missing, so an app of " " without a target ends in the last error.
    // With an app the target is handed along with it; without one the system decides how to open
    // the target.
    async execute(input) {
      // Trimmed, as the guard has judged them.
      const [app, target] = [input.app?.trim() || undefined, input.target?.trim() || undefined];
      // Where a target ends up on a command line, one such as "-aTerminal" would be read as an
      // option. The check follows the trimming, so leading spaces cannot hide the hyphen.
      if (target?.startsWith("-"))
        throw new Error('The target must not begin with "-". Give a URL or an absolute path.');
      if (app !== undefined) await system.open({ app, target });
      else if (target !== undefined) await system.open({ target });
      else throw new Error("Provide a target, an app, or both.");
      return `Opened ${[app, target].filter(Boolean).join(" → ")}.`;
    },
  });

/**
 * Does not pass through the own-window guard or the screenshots: the script goes straight to
 * osascript.
 */
const appleScriptTool = (run: RunProcess) =>
  defineTool({
    name: toolNames.runApplescript,
    description:
      "Run AppleScript (default) or JavaScript for Automation on the user's Mac to control applications: Finder, " +
      "Mail, Music, System Events (keystrokes, clicks on UI elements, window positions) and any scriptable app. " +
      "Returns the script's result. Prefer reading app state through scripting over screenshots. Do NOT script web " +
      "pages in Safari or Chrome (`do JavaScript`, `execute javascript`): that needs a browser setting the person " +
      "has not turned on. To scroll, click or type on a page, use computer_action with a screenshot instead.",
    input: z.object({
      script: z.string().describe("The script source."),
      language: z.enum(["applescript", "javascript"]).optional(),
    }),
    async execute({ script, language }, { signal }) {
      if (script.trim() === "") throw new Error("Empty script.");
      // AppleScript is osascript's default, so -l is added for JavaScript only. The script travels
      // as the single argument after -e, so its quotes and line breaks need no escaping here.
      const args = [...(language === "javascript" ? ["-l", "JavaScript"] : []), "-e", script];
      // A script may succeed without printing anything; the fixed text then tells the model that
      // it ran. A run is given up after 90 seconds or when the call is aborted.
      return (
        (await runOsascript(run, args, { timeoutMs: 90_000, fallback: "osascript failed", signal })) ||
        "(no result)"
      );
    },
  });
