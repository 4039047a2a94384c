import { dictationSampleRate, maxRecordingSeconds } from "../../../../shared/system/dictation.ts";
import { encodeRecording } from "./pcm.ts";

export interface Recorder {
  /** How loud it is just now, from 0 to 1. */
  level(): number;
  cancel(): void;
  /** Closes the microphone and returns the recording. */
  finish(): Uint8Array;
}

const blockFrames = 4096;

/**
 * Opens the microphone. `onLimit` is called when nothing more can be recorded: the time is up, or the device
 * has gone. Rejects with "no_microphone", "mic_in_use" or "mic_denied" as its message.
 */
export async function startMicRecording(onLimit: () => void): Promise<Recorder> {
  const context = new AudioContext({ sampleRate: dictationSampleRate });
  const stream = await openMicrophone().catch(async (error: unknown) => {
    await context.close();
    throw error;
  });
  const blocks: Float32Array[] = [];
  let peak = 0;

  const processor = context.createScriptProcessor(blockFrames, 1, 1);
  processor.onaudioprocess = ({ inputBuffer }) => {
    const block = inputBuffer.getChannelData(0).slice();
    blocks.push(block);
    peak = block.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);
    if (blocks.length === Math.ceil((maxRecordingSeconds * context.sampleRate) / blockFrames)) onLimit();
  };
  // A processor runs only while it leads to the output, where nothing shall be heard.
  const mute = new GainNode(context, { gain: 0 });
  const source = context.createMediaStreamSource(stream);
  source.connect(processor).connect(mute).connect(context.destination);
  for (const track of stream.getTracks()) track.onended = onLimit;

  const cancel = () => {
    processor.onaudioprocess = null;
    for (const node of [source, processor, mute]) node.disconnect();
    for (const track of stream.getTracks()) track.stop();
    context.close().catch(console.error);
  };
  return {
    level: () => Math.min(1, 2 * peak),
    cancel,
    finish() {
      cancel();
      return encodeRecording(blocks, context.sampleRate);
    },
  };
}

async function openMicrophone(): Promise<MediaStream> {
  try {
    const audio = { channelCount: 1, echoCancellation: true, noiseSuppression: true };
    return await navigator.mediaDevices.getUserMedia({ audio });
  } catch (cause) {
    throw new Error(microphoneProblem(cause), { cause });
  }
}

export function microphoneProblem(error: unknown): "no_microphone" | "mic_in_use" | "mic_denied" {
  const name = error instanceof DOMException ? error.name : "";
  if (name === "NotFoundError" || name === "OverconstrainedError") return "no_microphone";
  // The browser may use the microphone, but the system could not open it.
  return name === "NotReadableError" ? "mic_in_use" : "mic_denied";
}
