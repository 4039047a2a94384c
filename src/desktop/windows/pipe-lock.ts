import { createHash } from "node:crypto";
import { errorCode } from "../../shared/errors.ts";
import { realPathAllowingMissing } from "../../shared/node/paths.ts";
import type { InstanceClaim, SingleInstance } from "../operating-system.ts";
import { listen, notifyRunningInstance } from "../second-start.ts";
import type { Win32 } from "./win32/win32.ts";

const anyProcess = -1;

/** The lock is a named pipe: only one process can create it, and it goes with that process. */
export async function claimPipeLock(
  claim: InstanceClaim,
  { call }: Win32,
): Promise<SingleInstance | undefined> {
  const userData = (await realPathAllowingMissing(claim.userData)).toLowerCase();
  const pipe = `\\\\.\\pipe\\${claim.name}-${createHash("sha256").update(userData).digest("hex").slice(0, 32)}`;
  // The running instance may come to the front only if the newly started one allows it.
  call.AllowSetForegroundWindow(anyProcess);
  while ((await notifyRunningInstance(pipe)) !== "told") {
    try {
      return await listen(pipe, claim.onSecondStart);
    } catch (error) {
      if (errorCode(error) !== "EADDRINUSE") throw error;
    }
  }
  return undefined;
}
