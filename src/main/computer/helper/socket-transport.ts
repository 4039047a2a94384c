/*
 * Starts the macOS helper application and connects to it over a Unix socket. Opening writes a
 * fresh token to a file, launches the application with the paths of socket and token, waits for
 * the socket to appear and connects. The greeting then sends the same token as the first message,
 * so it has to follow the opening.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { processRunner } from "../systems/run-process.ts";
import { exists } from "./availability.ts";
import { Connection } from "./connection.ts";
import { helperTexts, resultOf } from "./json-rpc.ts";
import type { HelperStarter } from "./line-client.ts";

export interface MacHelperOptions {
  readonly env: NodeJS.ProcessEnv;
  readonly userData: string;
  /** Returns undefined when this Mac has no helper application, or is too old for it. */
  findBundle(): Promise<string | undefined>;
}

/** The macOS helper is an application of its own, reached over a socket with a one-time token. */
export function macHelperStarter({ env, userData, findBundle }: MacHelperOptions): HelperStarter {
  // Shared by both methods: each opening replaces it, and the greeting sends the latest one.
  let token = "";
  // Four bytes give eight hex digits, as in "ch-1a2b3c4d.sock". The short name matters because a
  // Unix socket path holds only about a hundred bytes.
  const newPath = (ending: string) => join(userData, `ch-${randomBytes(4).toString("hex")}.${ending}`);
  return {
    async open(signal) {
      const bundle = await findBundle();
      if (bundle === undefined) throw new Error("Tavrino Computer Helper is not available on this Mac.");
      await mkdir(userData, { recursive: true, mode: 0o700 });
      const [socketPath, tokenPath] = [newPath("sock"), newPath("token")];
      token = randomBytes(24).toString("hex");
      // Readable by the owner alone, and "wx" fails rather than write into a file that already
      // exists.
      await writeFile(tokenPath, token, { mode: 0o600, flag: "wx" });
      try {
        const args = ["-g", "-n", "-a", bundle, "--args", "--socket", socketPath, "--token-file", tokenPath];
        const { code, stderr } = await processRunner(env)("open", args, { timeoutMs: 20_000, signal });
        if (code !== 0) throw new Error(`could not open the helper: ${stderr}`);
        // "open" can return before the application listens. Sixty pauses of 100 ms allow it about
        // six seconds.
        for (let pauses = 0; !(await exists(socketPath)); pauses++) {
          if (pauses === 60) throw new Error("the helper did not start");
          await wait(100, undefined, { signal });
        }
      } finally {
        // Runs on success, failure and abort alike, so the application must have read the token
        // before its socket appears.
        await rm(tokenPath, { force: true });
      }
      const socket = connect(socketPath);
      await once(socket, "connect");
      const ended = new Promise<void>((resolve) => socket.once("close", () => resolve()));
      const close = async () => void socket.end();
      const transport = {
        input: socket,
        output: socket,
        ended,
        isOwnHelper: false,
        isAsciiOnly: false,
        close,
      };
      return new Connection(transport, helperTexts);
    },
    async greet(send) {
      resultOf(await send({ jsonrpc: "2.0", token }, 5_000));
    },
  };
}
