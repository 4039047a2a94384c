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
