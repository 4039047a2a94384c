import { ThreadRecords } from "../engine/threads/thread-records.ts";
import { createKnownFolders } from "../handlers/support/known-folders.ts";
import { SshRemote } from "../workspace/ssh/ssh-remote.ts";
import { Terminals } from "../workspace/terminals/terminals.ts";
import type { Core } from "./core.ts";
import { QuitSteps } from "./quit-steps.ts";

export type Workspace = ReturnType<typeof startWorkspace>;

/** The places where work happens: folders, servers and terminals. */
export function startWorkspace({ settings, broadcast, windows, onPageEnd, log }: Core) {
  const quit = new QuitSteps();

  // Only the engine changes the threads. They are created here because their worktrees are known folders.
  const threads = new ThreadRecords(settings, broadcast);
  const knownFolders = createKnownFolders(settings.projects, () => threads.list());
  const ssh = new SshRemote(settings.sshDir);
  quit.add("system", () => ssh.dispose());

  const terminals = new Terminals({
    emit: broadcast,
    prefs: settings.prefs,
    areWindowsBehind: () => [...windows.all].some((window) => window.isBehind),
  });
  onPageEnd((window) => terminals.killAllOf(window.id));
  quit.add("inputs", () => terminals.dispose());
  log.mark("terminals");

  return { threads, knownFolders, ssh, terminals, dispose: quit.dispose };
}
