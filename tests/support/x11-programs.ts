import { spawn } from "node:child_process";
import { once } from "node:events";
import { runChild } from "../../src/shared/node/run-child.ts";

/** The person's side of a display, through programs that are not ours. */
export function x11Programs(displayName: string) {
  const env = { PATH: process.env.PATH, DISPLAY: displayName, LANG: "C.UTF-8" };
  const run = async (program: string, ...args: readonly (string | number)[]): Promise<Buffer> => {
    const { stdout, stderr } = await runChild(program, args.map(String), { env });
    // A search of xdotool is aborted when any window goes away while it walks the window tree.
    return args[0] === "search" && stderr.includes("BadWindow") ? run(program, ...args) : stdout;
  };
  const paste = (type = "UTF8_STRING") => run("xclip", "-out", "-selection", "clipboard", "-target", type);
  return {
    env,
    run: async (program: string, ...args: readonly (string | number)[]) =>
      String(await run(program, ...args)).trim(),
    paste,
    /** xclip keeps the content until something else is copied. */
    async copy(content: string | Buffer, type = "UTF8_STRING") {
      const args = ["-in", "-selection", "clipboard", "-target", type];
      const copying = spawn("xclip", args, { env, stdio: ["pipe", "ignore", "ignore"] });
      copying.stdin.end(content);
      await once(copying, "exit");
      // xclip detaches from its parent before it owns the selection.
      while (!(await paste(type)).equals(Buffer.from(content)));
    },
  };
}
