import { once } from "node:events";
import { demoAgent } from "./gateway/demo-agent.ts";
import { Gateway, type Responder } from "./gateway/gateway.ts";
import type { Reply } from "./gateway/reply.ts";
import { loadScript } from "./load-script.ts";

/**
 * Runs the stand-in gateway until it is interrupted: npm run gateway [-- SCRIPT]. SCRIPT is a module whose
 * default export is a list of replies, or a function that answers each chat request. Without one, the
 * demo agent answers.
 */
export async function run([script]: readonly string[]): Promise<void> {
  const scripted: Responder | readonly Reply[] = script
    ? ((await loadScript(script)) as Responder | readonly Reply[])
    : demoAgent;
  const gateway = await Gateway.open(typeof scripted === "function" ? { respond: scripted } : {});
  if (typeof scripted !== "function") gateway.answer(...scripted);
  console.log(`Gateway address: ${gateway.url}\nKey: ${gateway.key}`);
  await Promise.race([once(process, "SIGINT"), once(process, "SIGTERM")]);
  await gateway.close();
}
