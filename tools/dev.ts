import { startPageServer } from "./page-server.ts";
import { run as start } from "./start.mjs";

/** Opens the application with pages that follow their sources. A change to the main process needs a restart. */
export async function run(): Promise<void> {
  const server = await startPageServer();
  process.env.TAVRINO_PAGE_SERVER = server.origin;
  try {
    await start();
  } finally {
    await server.close();
  }
}
