import type { CheckRound } from "../checks/check-round.ts";

/** Where a message comes from when nobody has just written it. */
export interface MessageOrigin {
  /** Its entry in the thread's queue, which it leaves once the thread has it as an item. */
  readonly queueId?: string;
  /** It mends what the checks after the current run have found, and takes that run's place. */
  readonly checkRound?: CheckRound;
}
