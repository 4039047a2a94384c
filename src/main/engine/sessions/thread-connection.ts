import type { ModelConnection } from "../../../agent/agent.ts";

export interface ThreadConnection extends ModelConnection {
  /** Steps on the computer may go to another model: the one that the latest request was made for. */
  latestModelId(): string;
}
