/*
 * Starts an agent in an empty temporary folder, does the protocol's handshake, tries to open a
 * session, and turns both answers into one result. A failure before or during the handshake
 * becomes a result with `ok: false` instead of a rejection, whereas a session that fails to open
 * only leaves out the models. Either way the process is ended and its folder removed before the
 * caller gets the result.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { firstPart } from "../../../../agent/tools/cut-text.ts";
import type { LocalAgentId, LocalAgentProbe } from "../../../../shared/system/local-agents.ts";
import type { AgentPrograms } from "../discovery/agent-programs.ts";
import { AgentConnection, type AgentListener } from "./agent-connection.ts";
import { AgentMissingError, describeAgentError } from "./agent-errors.ts";
import { readSetting } from "./session-settings.ts";
import { withDeadline } from "./with-deadline.ts";

/**
 * No prompt is sent, so updates are dropped, a permission request counts as cancelled, and silence
 * after stray output never closes the connection.
 */
const noTurn: AgentListener = { onUpdate() {}, onPermission: async () => undefined, mayBeSilent: () => true };

/** Starts the agent once to learn what it offers. It gets no message. */
export async function probeAgent(
  programs: AgentPrograms,
  agent: LocalAgentId,
  signal: AbortSignal,
  timeoutMs = 20_000,
): Promise<LocalAgentProbe> {
  let folder: string | undefined;
  let connection: AgentConnection | undefined;
  try {
    const spec = await programs.launchSpec(agent);
    if (!spec) throw new AgentMissingError();
    // Agents load settings and hooks from their working folder, so it must not be one that others can write to.
    folder = await mkdtemp(join(tmpdir(), "tavrino-probe-"));
    connection = new AgentConnection(spec, folder, noTurn, 2);
    // Both waits share one budget: if the handshake takes 15 of 20 seconds, the session gets the
    // remaining 5.
    const endsAt = Date.now() + timeoutMs;
    const about = await withDeadline(timeoutMs, signal, connection.initialize());
    const opening = connection.newSession(folder, about, programs.keyOf(agent) !== null);
    // An agent that is signed out opens no session. It is reachable all the same, but names no models.
    const session = await withDeadline(endsAt - Date.now(), signal, opening).catch(() => undefined);
    // Without a session this yields no options, so `models` is left out below.
    const { current = "", options } = readSetting(session, "model");
    const ownCodex = agent === "codex" ? await programs.search.find(agent) : null;
    const { agentInfo, authMethods = [], agentCapabilities: offers } = about;
    return {
      ok: true,
      protocolVersion: about.protocolVersion,
      agentName: agentInfo?.title || agentInfo?.name,
      agentVersion: agentInfo?.version,
      authMethods: authMethods.map(({ id }) => id),
      capabilities: {
        loadSession: offers?.loadSession === true,
        images: offers?.promptCapabilities?.image === true,
        audio: offers?.promptCapabilities?.audio === true,
        embeddedContext: offers?.promptCapabilities?.embeddedContext === true,
        mcpHttp: offers?.mcpCapabilities?.http === true,
      },
      ...(options.length > 0 && { models: { current, options } }),
      ...(ownCodex && { runtime: await programs.codexRuntime(ownCodex) }),
    };
  } catch (error) {
    return { ok: false, error: firstPart(describeAgentError(error), 200) || "failed" };
  } finally {
    // The order matters: the agent works in the folder, so its processes have to end before the
    // folder is deleted.
    await connection?.close();
    if (folder) await rm(folder, { recursive: true, force: true });
  }
}
