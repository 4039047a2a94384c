import type { Win32 } from "./win32/win32.ts";

const continuous = 0x80000000;
const systemRequired = 1;

/** The thread has one state for all requests, so they are counted. Each returns its release. */
export function createKeepAwake({ call }: Win32): () => () => void {
  let requests = 0;
  const count = (change: number) => {
    requests += change;
    call.SetThreadExecutionState(requests > 0 ? continuous + systemRequired : continuous);
  };
  return () => {
    count(1);
    return () => count(-1);
  };
}
