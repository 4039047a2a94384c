/*
 * Ties the dictation model chosen in the preferences to a file with its size and checksum, and
 * describes the download and microphone state. The model type comes from Preferences and keys the
 * dictationModels record, so a new choice there doesn't compile until it has an entry here.
 */
import type { Preferences } from "../settings/preferences.ts";

export type DictationModel = Preferences["dictationModel"];

export interface DictationStatus {
  readonly model: DictationModel;
  readonly state: "downloading" | "ready" | "error" | "missing";
  readonly receivedBytes: number;
  readonly totalBytes: number;
  /** Only in the state "error". */
  readonly error?: "checksum" | "download_failed";
  readonly mic: MicrophoneStatus;
}

export type MicrophoneStatus = "not-determined" | "granted" | "denied" | "restricted" | "unknown";

export interface DictationModelSpec {
  readonly file: string;
  readonly bytes: number;
  readonly sha256: string;
}

/** The public quantised Whisper models "base" and "small". */
export const dictationModels: Readonly<Record<DictationModel, DictationModelSpec>> = {
  fast: {
    file: "ggml-base-q5_1.bin",
    bytes: 59_707_625,
    sha256: "422f1ae452ade6f30a004d7e5c6a43195e4433bc370bf23fac9cc591f01a8898",
  },
  accurate: {
    file: "ggml-small-q5_1.bin",
    bytes: 190_085_487,
    sha256: "ae85e4a935d7a567bd102fe55afc16bb595bdb618e11b2fc7591bc08120411bb",
  },
};

/** Recordings are signed 16-bit samples of one channel. */
export const dictationSampleRate = 16_000;
export const minRecordingMs = 400;
/**
 * At 16,000 samples a second and two bytes a sample, the longest recording holds 3,840,000 bytes.
 */
export const maxRecordingSeconds = 120;
