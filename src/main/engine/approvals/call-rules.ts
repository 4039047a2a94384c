import { type McpToolOrigin, mcpApprovalKey } from "../../../shared/settings/mcp-names.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { guardsFromTexts } from "../../workspace/guard/checks/rule-guards.ts";
import { foldersNamedIn } from "../../workspace/guard/guard.ts";
import { ignorePatternsFor } from "../../workspace/guard/paths/ignore-files.ts";
import type { PermissionOptions } from "../../workspace/guard/permission.ts";
import type { EngineParts } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";

/** Stands for the working folder of a call that belongs to no thread; nothing lies inside it. */
const unknownTaskFolder = "/var/empty/orvane-unknown-task";

/**
 * Rules and skills are files that may change at any time; they are cached this long, but at most until the next
 * message, so that a call need not reread them all.
 */
const instructionsMs = 20_000;

/** What follows from the rules and skills that are switched on, and from the person's own instructions. */
type InstructionRules = Required<Pick<PermissionOptions, "guards" | "instructionPaths">>;

interface KnownInstructions {
  readonly readAt: number;
  readonly ownTexts: string;
  readonly rules: Promise<InstructionRules>;
}

/** Collects the settings of the person, the organisation and the thread in the form that the guard takes. */
export class CallRules {
  private readonly settings: SettingsStore;
  private readonly parts: Pick<EngineParts, "instructions" | "mcpOriginOf">;
  private readonly known = new Map<string, KnownInstructions>();

  constructor(settings: SettingsStore, parts: Pick<EngineParts, "instructions" | "mcpOriginOf">) {
    this.settings = settings;
    this.parts = parts;
  }

  /** `home` is the home folder where the thread's agent works, if that is another computer. */
  async optionsFor(thread: LiveThread | undefined, home?: string): Promise<PermissionOptions> {
    const { settings, parts } = this;
    const prefs = settings.prefs();
    const { cwd = unknownTaskFolder, projectPath = "", remote, worktree } = thread?.summary ?? {};
    const lastMessage = thread?.state.items.findLast((item) => item.kind === "user");
    const folders = remote ? [] : [projectPath, cwd];
    const [{ guards, instructionPaths }, namedPaths, orvaneIgnorePatterns] = await Promise.all([
      this.instructionRulesFor(projectPath, thread?.state.startedAt),
      foldersNamedIn(lastMessage?.text ?? "", home),
      ignorePatternsFor(prefs.orvaneIgnorePatterns, ...folders),
    ]);
    return {
      cwd,
      ...(worktree && !worktree.removed && { ownFolder: worktree.path }),
      instructionPaths: remote ? [] : instructionPaths,
      namedPaths,
      guards,
      safeCommands: prefs.autoApproveSafeCommands,
      allowList: prefs.extraSafeCommands,
      blockList: prefs.blockedCommands,
      blockOutside: prefs.blockOutsideProject,
      protectedPaths: [settings.userDataDir()],
      blockedSites: prefs.browserBlockedSites,
      mcpAlwaysAllow: prefs.mcpAlwaysAllow,
      mcpOriginOf: (tool) => parts.mcpOriginOf(tool, projectPath),
      orvaneIgnorePatterns,
    };
  }

  /** The key that "always allow" stores; undefined for a built-in tool. */
  mcpKeyFor(toolName: string, thread: LiveThread | undefined, scope: "tool" | "server"): string | undefined {
    const origin: McpToolOrigin | undefined = this.parts.mcpOriginOf(toolName, thread?.summary.projectPath);
    if (!origin) return undefined;
    const { serverName, rawToolName, scopeKey } = origin;
    return scope === "server"
      ? mcpApprovalKey(serverName, undefined, scopeKey)
      : mcpApprovalKey(serverName, rawToolName, scopeKey);
  }

  private instructionRulesFor(projectPath: string, runStart = 0): Promise<InstructionRules> {
    const { customInstructions } = this.settings.prefs();
    const { orgRules } = this.settings.managedPolicy();
    const ownTexts = JSON.stringify([customInstructions, orgRules]);
    const now = Date.now();
    const known = this.known.get(projectPath);
    const isCurrent = known && known.readAt >= Math.max(now - instructionsMs, runStart);
    if (isCurrent && known.ownTexts === ownTexts) return known.rules;
    const rules = this.readInstructions(projectPath, customInstructions, orgRules);
    this.known.set(projectPath, { readAt: now, ownTexts, rules });
    return rules;
  }

  private async readInstructions(
    projectPath: string,
    instructions: string,
    orgRules: string,
  ): Promise<InstructionRules> {
    const texts = await this.parts.instructions.guardTexts(projectPath).catch((error: unknown) => {
      // The person's other restrictions must still apply.
      console.error("Rules and skills could not be read", error);
    });
    const guards = guardsFromTexts([
      ...(texts?.rules ?? []),
      { source: translate("core.permissions.instructionsSource"), text: instructions },
      { source: translate("core.permissions.orgRuleSource"), text: orgRules },
      ...(texts?.skills ?? []),
    ]);
    return { guards, instructionPaths: texts?.paths ?? [] };
  }
}
