import { useEffect, useState } from "react";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";

const offeredMs = 8_000;

/** What was taken out of a queue, and how it stood there. */
export interface RemovedMessages {
  readonly messages: readonly QueuedMessage[];
  readonly index: number;
  readonly isAll: boolean;
  /** The queue was paused, which emptying it has ended. */
  readonly paused: boolean;
  /** Brings back what had been typed for them. */
  restoreCorrections?(): void;
}

/** The last removal can be taken back for a few seconds. */
export function useUndoOffer() {
  const [offer, setOffer] = useState<RemovedMessages>();
  useEffect(() => {
    if (!offer) return undefined;
    const timer = setTimeout(() => setOffer(undefined), offeredMs);
    return () => clearTimeout(timer);
  }, [offer]);
  return { offer, setOffer };
}
