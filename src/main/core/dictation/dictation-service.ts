/*
 * Checks a recording and its model, then hands it to a speech process that stays alive for the
 * next recording with the same model. `SpeechModels` looks after the files and downloads, while
 * this class owns the process: it is started when first needed, replaced when the model changes or
 * the process has stopped, and released after five idle minutes.
 */
import type { DictationModel, DictationStatus } from "../../../shared/system/dictation.ts";
import type { Microphone } from "./microphone.ts";
import { SpeechEngine } from "./speech-engine.ts";
import { type ModelSource, SpeechModels } from "./speech-models.ts";
import { checkPcmDuration, cleanTranscript } from "./transcript.ts";

const idleReleaseMs = 5 * 60_000;

export interface DictationOptions {
  readonly modelsFolder: string;
  readonly source: ModelSource;
  /** The arguments that make Node run the speech process. */
  readonly program: readonly string[];
  readonly microphone: Microphone;
}

/** Turns recorded speech into text on this computer. */
export class DictationService {
  readonly microphone: Microphone;
  private readonly models: SpeechModels;
  private readonly program: readonly string[];
  private engine: SpeechEngine | undefined;
  private idleTimer: NodeJS.Timeout | undefined;
  private isBusy = false;

  constructor({ modelsFolder, source, program, microphone }: DictationOptions) {
    this.microphone = microphone;
    this.models = new SpeechModels(modelsFolder, source);
    this.program = program;
  }

  async status(model: DictationModel): Promise<DictationStatus> {
    const [status, mic] = await Promise.all([this.models.status(model), this.microphone.status()]);
    return { ...status, mic };
  }

  async download(model: DictationModel): Promise<DictationStatus> {
    await this.models.download(model);
    return this.status(model);
  }

  cancelDownload(): Promise<void> {
    return this.models.cancelDownload();
  }

  /** Rejects with an error code as its message, for which the window has a text, or with the engine's message. */
  async transcribe(pcm: Uint8Array, model: DictationModel, language: string): Promise<string> {
    const problem = checkPcmDuration(pcm.byteLength);
    if (problem) throw new Error(problem);
    if (!(await this.models.isReady(model))) throw new Error("model_missing");
    // Tested after the last `await` before the flag is set, so two calls that overlap cannot both
    // get past it.
    if (this.isBusy) throw new Error("busy");
    this.isBusy = true;
    // Without this, the timer of the previous recording could end the engine during this one.
    clearTimeout(this.idleTimer);
    try {
      const engine = await this.engineFor(this.models.path(model));
      return cleanTranscript(await engine.transcribe({ pcm, language }));
    } finally {
      this.isBusy = false;
      // Runs after a failure too. The timer looks up `engine` when it fires, so it releases
      // whichever one is current, and `unref` keeps it from holding the application open.
      this.idleTimer = setTimeout(() => void this.engine?.release(), idleReleaseMs).unref();
    }
  }

  async dispose(): Promise<void> {
    clearTimeout(this.idleTimer);
    await Promise.all([this.models.cancelDownload(), this.engine?.release()]);
  }

  private async engineFor(modelPath: string): Promise<SpeechEngine> {
    if (this.engine?.isRunning && this.engine.modelPath === modelPath) return this.engine;
    // Waits for the old process to end, so two models are not in memory at once.
    await this.engine?.release();
    this.engine = new SpeechEngine(this.program, modelPath);
    return this.engine;
  }
}
