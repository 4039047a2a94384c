/*
 * Builds a local agents service for one test, on a fresh temporary folder and with shell scripts
 * in place of agent programs. The scripts are on disk before the service is created, and what it
 * emits gathers in one array that is returned along with its methods. Its disposal is registered
 * with the running test, so it has to be opened inside one.
 */
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { onTestFinished } from "vitest";
import type { UpdateMessage } from "../../../../bridge/updates.ts";
import { openTestStore } from "../../../core/store/testing/open-test-store.ts";
import { createLocalAgents, type LocalAgentsOptions } from "../local-agents.ts";
import { hostScript } from "./open-agent-engine.ts";

export async function writeProgram(path: string, script: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  // The mode counts only when the file is created; overwriting an existing one keeps its
  // permissions.
  await writeFile(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

/** The service with an empty home folder. It searches only "bin" there, which holds these shell scripts. */
export async function openLocalAgents(
  scripts: Readonly<Record<string, string>> = {},
  options: Partial<LocalAgentsOptions> = {},
) {
  const home = await mkdtemp(join(tmpdir(), "home-"));
  const bin = join(home, "bin");
  for (const [name, script] of Object.entries(scripts)) await writeProgram(join(bin, name), script);
  const settings = await openTestStore();
  const updates: UpdateMessage[] = [];
  const agents = createLocalAgents({
    settings,
    emit: (message) => updates.push(message),
    env: { HOME: home, PATH: "/usr/bin:/bin" },
    platform: process.platform,
    home,
    folders: [bin],
    hostScript,
    adaptersFolder: join(home, "adapters"),
    codexRelease: undefined,
    ...options,
  });
  onTestFinished(agents.dispose);
  // Reads the array anew at each call, so it includes updates emitted after opening.
  const jobRecords = () => updates.flatMap((update) => (update.type === "local-agent-job" ? update.job : []));
  return { ...agents, home, bin, settings, updates, jobRecords };
}
