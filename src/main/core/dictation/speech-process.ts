// The program that runs whisper.cpp. Loading a model blocks for seconds, and a damaged model or an unknown
// language aborts the process, so neither may happen in the main process.
import { createRequire } from "node:module";
import { errorMessage } from "../../../shared/errors.ts";
import type { SpeechRequest, SpeechResponse } from "./speech-protocol.ts";

interface WhisperContext {
  transcribeData(pcm: ArrayBuffer, options: { language: string }): { promise: Promise<{ result: string }> };
}

interface WhisperBinding {
  readonly WhisperContext: new (options: { filePath: string; useGpu: boolean }) => WhisperContext;
}

const [, , modelPath = ""] = process.argv;
let context: WhisperContext | undefined;

function loadBinding(): WhisperBinding {
  try {
    return createRequire(import.meta.url)(`@fugood/node-whisper-${process.platform}-${process.arch}`);
  } catch (cause) {
    console.error(errorMessage(cause));
    throw new Error("engine_unavailable", { cause });
  }
}

async function transcribe({ pcm, language }: SpeechRequest): Promise<SpeechResponse> {
  try {
    context ??= new (loadBinding().WhisperContext)({ filePath: modelPath, useGpu: true });
    // The binding takes a whole buffer only, so the view is copied.
    const { result } = await context.transcribeData(new Uint8Array(pcm).buffer, { language }).promise;
    return { text: result };
  } catch (error) {
    return { error: errorMessage(error) };
  }
}

process.on("message", async (request: SpeechRequest) => process.send?.(await transcribe(request)));
// An ordinary exit would wait for a running transcription.
process.on("disconnect", () => process.kill(process.pid, "SIGKILL"));
