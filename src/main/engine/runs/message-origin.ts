import type { CheckRound } from "../checks/check-round.ts";

/** The origin of a message that the person has not just typed. */
export interface MessageOrigin {
  /** Its entry in the thread's queue, which it leaves once the thread has it as an item. */
  readonly queueId?: string;
  /** It fixes what the checks after the current run have found, and replaces that run. */
  readonly checkRound?: CheckRound;
}
