import { setTimeout as wait } from "node:timers/promises";
import type { ConnectionStore } from "../store/connection.ts";

const longestWaitMs = 2 * 60_000;
const probeTimeoutMs = 5_000;
const pauseMs = 1_000;

/**
 * Resolves when the gateway can be reached, or when waiting longer makes no sense: after sleep, and when the
 * application starts with the computer, the network takes a while to come up.
 */
export async function waitForGateway(
  settings: Pick<ConnectionStore, "gatewayUrl" | "hasKey">,
  signal: AbortSignal,
): Promise<void> {
  const giveUpAt = Date.now() + longestWaitMs;
  while (settings.hasKey() && !signal.aborted && Date.now() < giveUpAt) {
    const timeout = AbortSignal.any([signal, AbortSignal.timeout(probeTimeoutMs)]);
    const isReached = await fetch(settings.gatewayUrl(), {
      method: "HEAD",
      redirect: "manual",
      signal: timeout,
    }).then(
      () => true,
      () => false,
    );
    if (isReached) return;
    // Ends early when the signal is aborted.
    await wait(pauseMs, undefined, { signal, ref: false }).catch(() => {});
  }
}
