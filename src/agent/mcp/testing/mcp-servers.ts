/*
 * Gives the paths of MCP servers that can be run as scripts, and starts one of them as a remote
 * server on the loopback interface, with a handle to its port, URL and end.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

export const scriptedServer = join(import.meta.dirname, "scripted-server.mjs");

/** The script of one of the protocol's reference servers. */
export const referenceServer = (name: "everything" | "filesystem"): string =>
  join(import.meta.dirname, `../../../../node_modules/@modelcontextprotocol/server-${name}/dist/index.js`);

/** The server "everything" over HTTP. It hands out its environment, so it gets an empty one. */
export async function startRemoteServer(transport: "http" | "sse", wantedPort = 0) {
  const loopbackOnly = pathToFileURL(join(import.meta.dirname, "loopback-only.mjs"));
  const args = [
    `--import=${loopbackOnly}`,
    referenceServer("everything"),
    transport === "sse" ? "sse" : "streamableHttp",
  ];
  const child = spawn(process.execPath, args, {
    env: { PORT: String(wantedPort) },
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
  // Listened for from the start, so that `kill` also returns when the server has already exited.
  const exit = once(child, "exit");
  // The preloaded script sends the address once the server listens. With a wanted port of 0 this
  // is how the port that the system chose becomes known.
  const [{ port }] = await Promise.race([
    once(child, "message"),
    exit.then(() => Promise.reject(new Error("The server did not start."))),
  ]);
  return {
    port: Number(port),
    url: `http://127.0.0.1:${port}/${transport === "sse" ? "sse" : "mcp"}`,
    async kill() {
      child.kill("SIGKILL");
      await exit;
    },
  };
}
