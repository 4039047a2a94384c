import type { Runtime } from "../../agent/runtime.ts";
import type { Model } from "../../shared/account/models.ts";
import type { SendMessageRequest } from "../../shared/threads/requests.ts";
import type { Broadcast } from "../core/broadcast.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { SystemNotice } from "../core/system/notices.ts";
import type { EngineParts } from "./engine-parts.ts";
import type { RemoteThreads } from "./remote/remote-threads.ts";
import type { ModelCooldowns } from "./requests/model-cooldowns.ts";
import type { RefusedImages } from "./requests/refused-images.ts";
import type { MessageOrigin } from "./runs/message-origin.ts";
import type { RunOutcome } from "./runs/run-outcome.ts";
import type { ThreadRecords } from "./threads/thread-records.ts";

/**
 * What the engine's operations work with. An operation is a function that takes this first; one that needs
 * little of it names that with `Pick`.
 */
export interface EngineContext extends EngineParts {
  readonly settings: SettingsStore;
  readonly threads: ThreadRecords;
  readonly runtime: Runtime;
  /** remote/ has agents work on a server. */
  readonly remote: RemoteThreads;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  /** As the gateway lists them; empty until it has answered. */
  readonly models: () => readonly Model[];
  /** Asks the gateway for them. */
  readonly refreshModels: () => Promise<unknown>;
  /** Moves to the system's trash; rejects when it did not. */
  readonly trash: (path: string) => Promise<void>;
  /** Called once for each run, when the agent has given its final answer or was stopped. */
  readonly onRunEnd: (outcome: RunOutcome) => void;
  /** Lets follow-up work, such as the queue, start the next run. */
  readonly send: (request: SendMessageRequest, origin?: MessageOrigin) => Promise<void>;
  readonly cooldowns: ModelCooldowns;
  /** Threads that benchmark their model, which therefore does every computer step itself. */
  readonly benchThreads: Set<string>;
  readonly refusedImages: RefusedImages;
}
