/*
 * Passes each dictation operation on to the service, which it obtains anew through the given
 * function for every call.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { DictationService } from "../core/dictation/dictation-service.ts";

/**
 * Takes a function and not the service, so that creating the handlers doesn't start it. If
 * obtaining it fails, only the operation that asked rejects.
 */
export const dictationHandlers = (dictation: () => Promise<DictationService>): Handlers<"dictation"> => ({
  dictationStatus: async (model) => (await dictation()).status(model),
  dictationRequestMic: async () => ({ mic: await (await dictation()).microphone.request() }),
  dictationOpenMicSettings: async () => (await dictation()).microphone.openSettings(),
  dictationDownload: async (model) => (await dictation()).download(model),
  dictationCancelDownload: async () => (await dictation()).cancelDownload(),
  dictationTranscribe: async (recording, model, language) => ({
    text: await (await dictation()).transcribe(recording, model, language),
  }),
});
