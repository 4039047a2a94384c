/*
 * Puts a launcher in the agent folder of a home folder: a shell script that sets the environment
 * and then runs the agent's real program. The programs come from the peers folder beside this one,
 * in the build for this platform where an agent has one. Environment and settings files both lead
 * the agents to the one given address, and switch off telemetry and updates.
 */
import { existsSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { codexProgramIn, platformKey } from "../../src/main/engine/local-agents/discovery/codex-releases.ts";
import type { LocalAgentId } from "../../src/shared/system/local-agents.ts";
import { quoteShellWord } from "../../src/shared/threads/command-lines.ts";
import { agentFolderOf } from "./hide-agents.ts";

const packages = join(import.meta.dirname, "../peers/node_modules");

/**
 * Each entry is a whole command, split into words. Gemini is a script, so the running Node program
 * comes first and the script is its argument.
 */
const commands: Readonly<Record<LocalAgentId, readonly string[]>> = {
  claude: [join(packages, `@anthropic-ai/claude-agent-sdk-${platformKey}/claude`)],
  codex: [codexProgramIn(join(packages, `@openai/codex-${platformKey}`))],
  gemini: [process.execPath, join(packages, "@google/gemini-cli/bundle/gemini.js")],
};

/**
 * Installs the real agent of "tests/peers" for an application with this home folder. It is signed out, and can
 * reach nothing but the model service, which is also its proxy.
 */
export async function installRealAgent(agent: LocalAgentId, home: string, modelsUrl: string): Promise<void> {
  // Checks every word of the command as a path, so an entry here must not hold plain options.
  if (!commands[agent].every(existsSync))
    throw new Error('The real agents are missing; "npm test" installs them.');
  // Without NO_PROXY, requests to the model service on the loopback address could be sent to that
  // service as a proxy.
  const variables = {
    HTTPS_PROXY: modelsUrl,
    NO_PROXY: "127.0.0.1,localhost",
    ANTHROPIC_BASE_URL: modelsUrl,
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
    DISABLE_TELEMETRY: "1",
    DISABLE_AUTOUPDATER: "1",
    GOOGLE_GEMINI_BASE_URL: modelsUrl,
  };
  // The values are written without quotes, so the address must hold no spaces or shell characters.
  // "exec" lets the agent take the shell's place, so signals and the exit code are the agent's
  // own.
  const script = [
    "#!/bin/sh",
    ...Object.entries(variables).map(([name, value]) => `export ${name}=${value}`),
    `exec ${commands[agent].map(quoteShellWord).join(" ")} "$@"`,
  ];
  await writeFile(join(agentFolderOf(home), agent), `${script.join("\n")}\n`, { mode: 0o755 });

  await Promise.all([".codex", ".gemini"].map((name) => mkdir(join(home, name), { recursive: true })));
  // The model service searches request bodies as plain text, which compressed ones would defeat.
  const codexSettings = [
    `openai_base_url = "${modelsUrl}/v1"`,
    "check_for_update_on_startup = false",
    "analytics.enabled = false",
    "features.enable_request_compression = false",
  ];
  await writeFile(join(home, ".codex/config.toml"), codexSettings.join("\n"));
  const geminiSettings = {
    privacy: { usageStatisticsEnabled: false },
    telemetry: { enabled: false },
    general: { enableAutoUpdate: false },
  };
  await writeFile(join(home, ".gemini/settings.json"), JSON.stringify(geminiSettings));
}
