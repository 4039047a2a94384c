import { spawn } from "node:child_process";

/** Prevents idle sleep until the returned function is called, or this process ends in any way. */
export function keepAwake(env: NodeJS.ProcessEnv): () => void {
  const holder = spawn("caffeinate", ["-i", "-w", String(process.pid)], { env, stdio: "ignore" });
  holder.on("error", (error) => console.error("The computer can't be kept awake.", error));
  holder.unref();
  return () => void holder.kill();
}
