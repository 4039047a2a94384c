import { join } from "node:path";
import { isPackaged } from "../core/build-settings.ts";
import { codexReleaseFor, platformKey } from "../engine/local-agents/discovery/codex-releases.ts";
import { usualPlaces } from "../engine/local-agents/discovery/program-search.ts";
import { createLocalAgents, type LocalAgents } from "../engine/local-agents/local-agents.ts";
import type { Core } from "./core.ts";

export function startLocalAgents({ desktop, settings, broadcast }: Core): LocalAgents {
  const { env, platform } = process;
  const { home } = desktop.facts.folders;
  const buildFolder = import.meta.dirname;
  // Tests must never reach an agent that is installed on the computer.
  const testFolder = isPackaged ? undefined : env.TAVRINO_TEST_AGENT_FOLDER;
  return createLocalAgents({
    settings,
    emit: broadcast,
    env,
    platform,
    home,
    ...(testFolder ? { folders: [testFolder] } : usualPlaces(env, home, platform)),
    hostScript: join(buildFolder, "acp-host.js"),
    // A development build lies in "build/NAME" and uses the repository's folder.
    adaptersFolder: join(buildFolder, isPackaged ? "../adapters" : "../../../adapters"),
    codexRelease: codexReleaseFor(platformKey),
  });
}
