import type { Protocol } from "devtools-protocol";
import { DevToolsError, type DevToolsPipe, type DevToolsSession, ignoreRefusal } from "../devtools-pipe.ts";
import { type FrameSignal, frameBinding, frameProgram, watchTitleScript } from "./frame-program.ts";
import { retryBetweenDocuments } from "./retry-between-documents.ts";

const worldName = "shell";

export interface PageFramesOptions {
  readonly pipe: DevToolsPipe;
  readonly session: DevToolsSession;
  /** The page's target, which is also the id of its main frame. */
  readonly targetId: string;
  readonly frameScript: string;
  /** Called for the page's session and for that of each frame from another site, before it runs. */
  prepare(session: DevToolsSession): void;
  onFrameAdded(): void;
  onSignal(signal: FrameSignal, frameId: string): void;
}

interface World {
  readonly session: DevToolsSession;
  readonly context: Protocol.Runtime.ExecutionContextDescription;
}

/** The frames of one page and their isolated worlds. A frame from another site is a target of its own. */
export class PageFrames {
  private readonly options: PageFramesOptions;
  /** Runs first in every frame. */
  private readonly program: string;
  private readonly ids = new Set<string>();
  private readonly worlds = new Map<string, World>();

  constructor(options: PageFramesOptions) {
    this.options = options;
    this.program = `${frameProgram}\n${options.frameScript}`;
    this.ids.add(options.targetId);
  }

  /** Sets the page up and lets it run. */
  start(): void {
    this.follow(this.options.session);
  }

  has(frameId: string): boolean {
    return this.ids.has(frameId);
  }

  run(script: string): Promise<unknown> {
    const { session, targetId } = this.options;
    return retryBetweenDocuments(async () => {
      // Also waits for a pending navigation, so that the script does not run in a document that is leaving.
      await session.send("Page.createIsolatedWorld", { frameId: targetId, worldName });
      return this.runIn(targetId, script);
    });
  }

  /**
   * For a page whose document is complete. Ending a stuck script can end our program instead, if the next document
   * begins at that moment; it then runs here.
   */
  async watchTitle(): Promise<void> {
    const script = `if (!globalThis.watchTitle) { ${this.program} }\n${watchTitleScript}`;
    await this.runIn(this.options.targetId, script);
  }

  /** A frame that goes away meanwhile is left out. */
  async runInAll(script: string): Promise<unknown[]> {
    const runs = [...this.worlds.keys()].map((id) =>
      this.runIn(id, script).then(
        (value) => [value],
        (error: unknown) => {
          ignoreRefusal(error);
          return [];
        },
      ),
    );
    return (await Promise.all(runs)).flat(1);
  }

  async runIn(frameId: string, expression: string): Promise<unknown> {
    const world = this.worlds.get(frameId);
    if (!world) throw new DevToolsError("The page is being replaced.");
    const { result, exceptionDetails } = await world.session.send("Runtime.evaluate", {
      expression,
      uniqueContextId: world.context.uniqueId,
      returnByValue: true,
      awaitPromise: true,
    });
    if (exceptionDetails) throw new Error(describeException(exceptionDetails));
    return result.value;
  }

  private follow(session: DevToolsSession): void {
    const { pipe, prepare, onSignal } = this.options;
    const forget = (isGone: (world: World) => boolean = () => true) => {
      for (const [id, world] of this.worlds) {
        if (world.session === session && isGone(world)) this.worlds.delete(id);
      }
    };
    session.on("Page.frameAttached", ({ frameId }) => this.add(frameId));
    session.on("Page.frameDetached", ({ frameId, reason }) => {
      // Otherwise it has only moved to another process.
      if (reason === "remove") this.ids.delete(frameId);
    });
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === worldName) this.worlds.set(context.auxData.frameId, { session, context });
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextUniqueId }) =>
      forget(({ context }) => context.uniqueId === executionContextUniqueId),
    );
    session.on("Runtime.executionContextsCleared", () => forget());
    session.on("Inspector.targetCrashed", () => forget());
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      if (sessionId === session.id) forget();
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      for (const [frameId, world] of this.worlds) {
        const isSender = world.session === session && world.context.id === executionContextId;
        if (isSender && name === frameBinding) onSignal(JSON.parse(payload), frameId);
      }
    });
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      this.add(targetInfo.targetId);
      this.follow(pipe.session(sessionId));
    });

    prepare(session);
    session.post("Page.enable");
    session.post("Page.setLifecycleEventsEnabled", { enabled: true });
    session.post("Runtime.enable");
    session.post("Runtime.addBinding", { name: frameBinding, executionContextName: worldName });
    session.post("Page.addScriptToEvaluateOnNewDocument", {
      source: this.program,
      worldName,
      runImmediately: true,
    });
    session.post("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "iframe" }, { exclude: true }],
    });
    session.post("Runtime.runIfWaitingForDebugger");
  }

  private add(frameId: string): void {
    this.ids.add(frameId);
    this.options.onFrameAdded();
  }
}

/** The error's name and message, without its stack. */
export function describeException({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  const description = exception?.description ?? (exception && "value" in exception ? exception.value : text);
  return String(description).replace(/\n {4}at .*/s, "");
}
