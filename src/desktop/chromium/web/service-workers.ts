/*
 * Finds service workers through a DevTools session and unregisters them origin by origin. The
 * registrations arrive as an event and not as a command's reply, so the ServiceWorker domain is
 * enabled just long enough to receive one list.
 */
import type { Protocol } from "devtools-protocol";
import { DevToolsError, type DevToolsSession } from "../devtools-pipe.ts";

/** Unregisters the service workers whose scope matches. Their sites keep cookies, storage and caches. */
export async function removeServiceWorkers(
  session: DevToolsSession,
  matches: (scope: string) => boolean,
): Promise<void> {
  const scopes = (await listRegistrations(session)).map(({ scopeURL }) => scopeURL).filter(matches);
  // Clearing works by origin: two matching scopes on one origin need one command, which also
  // covers that origin's other workers.
  for (const origin of new Set(scopes.map((scope) => new URL(scope).origin))) {
    await session.send("Storage.clearDataForOrigin", { origin, storageTypes: "service_workers" });
  }
}

/** The first event after "enable" lists all registrations, also when there are none. */
async function listRegistrations(
  session: DevToolsSession,
): Promise<readonly Protocol.ServiceWorker.ServiceWorkerRegistration[]> {
  const subscriptions: (() => void)[] = [];
  try {
    return await new Promise((resolve, reject) => {
      // Without this, a crash or detachment before the list arrives would leave the caller
      // waiting.
      const fail = () => reject(new DevToolsError("The service workers could not be listed."));
      subscriptions.push(
        session.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => resolve(registrations)),
        session.on("Inspector.targetCrashed", fail),
        session.on("Target.detachedFromTarget", fail),
      );
      // Sent after subscribing, so that the list can't arrive unheard.
      session.send("ServiceWorker.enable").catch(reject);
    });
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe();
    await session.send("ServiceWorker.disable");
  }
}
