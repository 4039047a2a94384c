/*
 * Turns the recorded float blocks into 16-bit PCM bytes in three steps: join and cut, resample,
 * then scale to integers.
 */
import { dictationSampleRate, maxRecordingSeconds } from "../../../../shared/system/dictation.ts";

/** Joins recorded blocks into the PCM that the dictation service takes, cut to the longest it accepts. */
export function encodeRecording(blocks: readonly Float32Array[], sampleRate: number): Uint8Array {
  const samples = new Float32Array(blocks.reduce((sum, block) => sum + block.length, 0));
  let offset = 0;
  for (const block of blocks) {
    samples.set(block, offset);
    offset += block.length;
  }
  const kept = samples.subarray(0, maxRecordingSeconds * sampleRate);
  // `kept` is only a view, and at a matching rate it comes back as it is. `toPcm16` copies it into
  // an array of its own, so `.buffer` holds no samples beyond the cut.
  return new Uint8Array(toPcm16(resampleTo16k(kept, sampleRate)).buffer);
}

function resampleTo16k(samples: Float32Array, sampleRate: number): Float32Array {
  if (sampleRate === dictationSampleRate) return samples;
  const ratio = sampleRate / dictationSampleRate;
  // Interpolates between neighbours; the last sample has none to its right and stands for it.
  return new Float32Array(Math.floor(samples.length / ratio)).map((_, index) => {
    const position = index * ratio;
    const left = Math.floor(position);
    const before = samples[left] ?? 0;
    return before + ((samples[left + 1] ?? before) - before) * (position - left);
  });
}

function toPcm16(samples: Float32Array): Int16Array {
  return new Int16Array(samples.length).map((_, index) => {
    // Without the clamp, a sample such as 1.5 would wrap around to a negative number.
    const sample = Math.max(-1, Math.min(1, samples[index] ?? 0));
    return Math.round(sample * (sample < 0 ? 32_768 : 32_767));
  });
}
