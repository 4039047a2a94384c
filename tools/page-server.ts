import { join } from "node:path";
import react from "@vitejs/plugin-react";
import { createServer } from "vite";

/** Serves the interface from its sources, and updates open pages when a source changes. */
export async function startPageServer() {
  const server = await createServer({
    configFile: join(import.meta.dirname, "../vite.config.ts"),
    cacheDir: join(import.meta.dirname, "../build/page-server"),
    plugins: [react()],
    optimizeDeps: { exclude: ["monaco-editor"] },
    server: { host: "127.0.0.1" },
  });
  await server.listen();
  const [address = ""] = server.resolvedUrls?.local ?? [];
  return { origin: new URL(address).origin, close: () => server.close() };
}
