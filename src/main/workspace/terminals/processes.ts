import { readdir, readFile } from "node:fs/promises";

export interface ProcessFacts {
  readonly id: number;
  readonly group: number;
  /** The process group that is in the terminal's foreground. */
  readonly foregroundGroup: number;
  readonly ignoresHangUp: boolean;
}

interface ProcessStatus extends Omit<ProcessFacts, "ignoresHangUp"> {
  readonly session: number;
}

/** Returns undefined for a process that has ended, and on systems without /proc. */
export async function readProcess(id: number): Promise<ProcessStatus | undefined> {
  if (process.platform !== "linux") return undefined;
  const status = await readFile(`/proc/${id}/stat`, "latin1").catch(() => "");
  // The program's name stands in brackets, and may hold some itself.
  const fields = status.slice(status.lastIndexOf(")") + 2).split(" ");
  const [state, , group, session, , foregroundGroup] = fields;
  if (!state || state === "Z") return undefined;
  return { id, group: Number(group), session: Number(session), foregroundGroup: Number(foregroundGroup) };
}

/**
 * Lists every process started in a terminal, given its shell's id. On systems other than Linux, only the
 * shell.
 */
export async function processesOfSession(shellId: number): Promise<readonly ProcessFacts[]> {
  if (process.platform !== "linux") {
    return [{ id: shellId, group: shellId, foregroundGroup: shellId, ignoresHangUp: false }];
  }
  const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name)).map(Number);
  const found = (await Promise.all(ids.map(readProcess))).filter((each) => each?.session === shellId);
  return Promise.all(
    found
      .flatMap((each) => each ?? [])
      .map(async (each) => ({ ...each, ignoresHangUp: await ignoresHangUp(each.id) })),
  );
}

async function ignoresHangUp(id: number): Promise<boolean> {
  const status = await readFile(`/proc/${id}/status`, "latin1").catch(() => "");
  const [, lastDigit = "0"] = /^SigIgn:\t[0-9a-f]*([0-9a-f])$/m.exec(status) ?? [];
  // The first signal is the lowest bit.
  return (Number.parseInt(lastDigit, 16) & 1) === 1;
}
