import {
  dictationSampleRate,
  maxRecordingSeconds,
  minRecordingMs,
} from "../../../shared/system/dictation.ts";

/** Returns why a recording of this many bytes can't be transcribed. */
export function checkPcmDuration(byteLength: number): "invalid" | "too_short" | "too_long" | undefined {
  if (!Number.isInteger(byteLength) || byteLength <= 0 || byteLength % 2 !== 0) return "invalid";
  const durationMs = Math.round((byteLength / 2 / dictationSampleRate) * 1000);
  if (durationMs < minRecordingMs) return "too_short";
  return durationMs > maxRecordingSeconds * 1000 ? "too_long" : undefined;
}

/** Removes what Whisper writes for sounds that are no speech, such as "[BLANK_AUDIO]" or "(wind)". */
export function cleanTranscript(raw: string): string {
  const text = raw
    .replace(/\[[^\]]*\]|[♪♫]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return /^\([^)]*\)\.?$/.test(text) ? "" : text;
}
