import { isLocalAgentId, type LocalAgentId } from "./local-agents.ts";
import type { Platform } from "./platform.ts";

export interface LocalAgentInfo {
  readonly name: string;
  readonly vendor: string;
  /** The arguments that make its program tell whether it is signed in. */
  readonly authArgs?: readonly string[];
  /** The arguments of a sign-in that the application can start. */
  readonly loginArgs?: readonly string[];
  /** The environment variable through which it takes an API key. */
  readonly keyVariable: string;
  /** Commands for the person's own terminal. */
  readonly installCommand: string;
  readonly loginCommand: string;
  /** Where an installation comes from. */
  readonly installSource: string;
  readonly docsUrl: string;
}

// The script runs only after it has arrived whole. Piped into a shell, a broken download would run half of it.
const claudeShellInstall =
  "curl -fsSL --proto '=https' https://claude.ai/install.sh -o claude-install.sh && bash claude-install.sh";
const claudePowerShellInstall =
  "irm https://claude.ai/install.ps1 -OutFile claude-install.ps1 -ErrorAction Stop; & ./claude-install.ps1";
const geminiInstallArgs = ["install", "-g", "@google/gemini-cli"];

/** An agent's id is also the name of its program. */
export const localAgentCatalog: Readonly<Record<LocalAgentId, LocalAgentInfo>> = {
  claude: {
    name: "Claude Code",
    vendor: "Anthropic",
    authArgs: ["auth", "status", "--json"],
    loginArgs: ["auth", "login", "--claudeai"],
    keyVariable: "ANTHROPIC_API_KEY",
    installCommand: claudeShellInstall,
    loginCommand: "claude auth login",
    installSource: "claude.ai",
    docsUrl: "https://code.claude.com/docs",
  },
  codex: {
    name: "Codex",
    vendor: "OpenAI",
    authArgs: ["login", "status"],
    loginArgs: ["login"],
    keyVariable: "OPENAI_API_KEY",
    installCommand: "npm install -g @openai/codex",
    loginCommand: "codex login",
    installSource: "npm",
    docsUrl: "https://developers.openai.com/codex/cli",
  },
  gemini: {
    name: "Gemini CLI",
    vendor: "Google",
    keyVariable: "GEMINI_API_KEY",
    installCommand: `npm ${geminiInstallArgs.join(" ")}`,
    loginCommand: "gemini",
    installSource: "npm",
    docsUrl: "https://github.com/google-gemini/gemini-cli",
  },
};

export interface InstallCommand {
  readonly file: string;
  readonly args: readonly string[];
  /** What the person confirms. */
  readonly display: string;
}

/** To be run in an empty private folder. Codex has no command: the application downloads it. */
export function agentInstallCommand(
  agent: LocalAgentId,
  platform: Platform,
  npmPath: string | null,
): InstallCommand | undefined {
  if (agent === "claude" && platform === "win32") {
    const args = ["-NoProfile", "-ExecutionPolicy", "Bypass", "-Command", claudePowerShellInstall];
    return { file: "powershell.exe", args, display: claudePowerShellInstall };
  }
  const display = localAgentCatalog[agent].installCommand;
  if (agent === "claude") return { file: "/bin/bash", args: ["-c", display], display };
  return agent === "gemini" && npmPath ? { file: npmPath, args: geminiInstallArgs, display } : undefined;
}

const modelPrefix = "local:";

export const localAgentModelId = (agent: LocalAgentId): string => modelPrefix + agent;

/** Also true for the id of an agent that this version doesn't know. */
export const isLocalAgent = (modelId: string): boolean => modelId.startsWith(modelPrefix);

export function localAgentOf(modelId: string): LocalAgentId | undefined {
  const agent = modelId.slice(modelPrefix.length);
  return isLocalAgent(modelId) && isLocalAgentId(agent) ? agent : undefined;
}

/** Reads the preference `localAgentModels`. */
export function preferredAgentModel(entries: readonly string[], agent: LocalAgentId): string | undefined {
  const entry = entries.find((each) => each.startsWith(`${agent}=`));
  return entry?.slice(agent.length + 1).trim() || undefined;
}

/** An empty model leaves the choice to the agent. */
export function withAgentModel(entries: readonly string[], agent: LocalAgentId, model: string): string[] {
  const others = entries.filter((entry) => !entry.startsWith(`${agent}=`));
  return model ? [...others, `${agent}=${model}`] : others;
}

export const isValidAgentKey = (key: string): boolean => /^[\x21-\x7e]{16,512}$/.test(key.trim());
