/*
 * Keeps speech models in one folder, fetches them one at a time and reports how far each one is.
 * `download` records the running transfer in `running`, `receive` updates its byte count and
 * clears it at the end, and `status` combines it with the file on disk and the last error.
 * Failures are kept for `status` and not thrown to the caller of `download`.
 */
import { mkdir, stat } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import {
  type DictationModel,
  type DictationStatus,
  dictationModels,
} from "../../../shared/system/dictation.ts";
import { ChecksumError, downloadFile } from "../download-file.ts";

export interface ModelSource {
  /** The address of the folder that holds the model files. */
  readonly url: string;
  readonly models: typeof dictationModels;
}

export const publicModelSource: ModelSource = {
  url: "https://huggingface.co/ggerganov/whisper.cpp/resolve/main",
  models: dictationModels,
};

export type ModelStatus = Omit<DictationStatus, "mic">;

interface RunningDownload {
  readonly model: DictationModel;
  readonly cancel: AbortController;
  receivedBytes: number;
}

/** The speech models on disk, and the one download that may be running. */
export class SpeechModels {
  private readonly folder: string;
  private readonly source: ModelSource;
  private running: RunningDownload | undefined;
  /**
   * Settles with the latest download and does not reject, since `receive` catches its errors.
   * Before the first download it is already resolved, so cancelling then is harmless.
   */
  private finished: Promise<void> = Promise.resolve();
  private lastError: ModelStatus["error"];

  constructor(folder: string, source: ModelSource) {
    this.folder = folder;
    this.source = source;
  }

  path(model: DictationModel): string {
    return join(this.folder, this.source.models[model].file);
  }

  /** The digest is checked while downloading only: hashing the file each time would delay every recording. */
  async isReady(model: DictationModel): Promise<boolean> {
    try {
      // A file of any other size counts as missing, so `download` will fetch it again.
      return (await stat(this.path(model))).size === this.source.models[model].bytes;
    } catch (error) {
      if (errorCode(error) === "ENOENT") return false;
      throw error;
    }
  }

  async status(model: DictationModel): Promise<ModelStatus> {
    const totalBytes = this.source.models[model].bytes;
    const status = { model, totalBytes, receivedBytes: 0 };
    if (this.running?.model === model) {
      return { ...status, state: "downloading", receivedBytes: this.running.receivedBytes };
    }
    // A complete file outweighs an earlier error, which shows only while the model is not ready.
    if (await this.isReady(model)) return { ...status, state: "ready", receivedBytes: totalBytes };
    return this.lastError
      ? { ...status, state: "error", error: this.lastError }
      : { ...status, state: "missing" };
  }

  /** Starts nothing while any model is being downloaded. A failure shows in the status. */
  async download(model: DictationModel): Promise<void> {
    // `running` is read after the `await` and set directly below, so two overlapping calls cannot
    // both start a download.
    if ((await this.isReady(model)) || this.running) return;
    this.running = { model, cancel: new AbortController(), receivedBytes: 0 };
    this.lastError = undefined;
    this.finished = this.receive(this.running);
    await this.finished;
  }

  /** Resolves when the partial file is gone. */
  cancelDownload(): Promise<void> {
    // Aborting only asks the download to stop; `finished` resolves once `receive` has ended.
    this.running?.cancel.abort();
    return this.finished;
  }

  private async receive(running: RunningDownload): Promise<void> {
    const { file, bytes, sha256 } = this.source.models[running.model];
    const { signal } = running.cancel;
    try {
      await mkdir(this.folder, { recursive: true, mode: 0o700 });
      await downloadFile({
        url: `${this.source.url}/${file}`,
        path: this.path(running.model),
        bytes,
        digest: { algorithm: "sha256", hex: sha256 },
        signal,
        onProgress(receivedBytes) {
          running.receivedBytes = receivedBytes;
        },
      });
    } catch (error) {
      // A cancelled download is no failure: `lastError` was cleared at the start and stays empty,
      // so the status goes back to "missing".
      if (signal.aborted) return;
      console.error("The speech model could not be downloaded:", error);
      this.lastError = error instanceof ChecksumError ? "checksum" : "download_failed";
    } finally {
      // Cleared on success, failure and cancellation alike; otherwise no further download could
      // start.
      this.running = undefined;
    }
  }
}
