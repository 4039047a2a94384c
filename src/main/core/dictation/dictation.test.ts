/*
 * Runs the dictation service against a local file server, a temporary folder and real speech
 * processes, using small synthetic models that each yield a fixed text. `openService` builds all
 * of this anew for a test and takes it down afterwards. The tables at the end check the length
 * limits, the cleaning of transcripts and the microphone permission without a service.
 */
import { mkdtemp, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { MicrophoneStatus } from "../../../shared/system/dictation.ts";
import { openFileServer } from "../testing/file-server.ts";
import { DictationService } from "./dictation-service.ts";
import { createMicrophone } from "./microphone.ts";
import { SpeechEngine } from "./speech-engine.ts";
import { describeModel, syntheticModel } from "./testing/synthetic-model.ts";
import { checkPcmDuration, cleanTranscript } from "./transcript.ts";

/**
 * The bracketed part is there to be removed: the tests expect "Run the tests".
 */
const fast = syntheticModel("Run the tests [music]");
const accurate = syntheticModel("Run all tests");
/**
 * 32,000 bytes make one second of sound.
 */
const twoSeconds = new Uint8Array(64_000);

async function openService() {
  const server = await openFileServer();
  server.files.set("fast.bin", fast).set("accurate.bin", accurate);
  const modelsFolder = await mkdtemp(join(tmpdir(), "models-"));
  const models = { fast: describeModel("fast.bin", fast), accurate: describeModel("accurate.bin", accurate) };
  const service = new DictationService({
    modelsFolder,
    source: { url: server.url, models },
    program: ["--import=tsx", join(import.meta.dirname, "speech-process.ts")],
    microphone: createMicrophone("linux"),
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Real timers come back first, and the service is disposed of before the server it may still be
  // downloading from.
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    await service.dispose();
    await server[Symbol.asyncDispose]();
  });
  return { service, server, modelsFolder };
}

test("each downloaded model transcribes with the real engine, one recording at a time", async () => {
  const { service } = await openService();
  await expect(service.transcribe(twoSeconds, "fast", "en")).rejects.toThrow("model_missing");
  expect(await service.download("fast")).toMatchObject({ state: "ready", receivedBytes: fast.length });
  await service.download("accurate");

  // Whichever call sets the busy flag first is transcribed; the other fails, and its message takes
  // the place of a text. Sorting makes the result independent of which one won, with the capital R
  // before the small b.
  const both = [1, 2].map(() => service.transcribe(twoSeconds, "fast", "en").catch(({ message }) => message));
  expect((await Promise.all(both)).sort()).toEqual(["Run the tests", "busy"]);
  expect(await service.transcribe(twoSeconds, "accurate", "en")).toBe("Run all tests");
});

test("an unknown language and a damaged model fail one transcription and nothing else", async () => {
  const { service, modelsFolder } = await openService();
  await service.download("fast");
  // This ends the speech process, so later calls have to start another.
  await expect(service.transcribe(twoSeconds, "fast", "xx")).rejects.toThrow("The speech engine ended");
  // Overwrites bytes 4 to 47 and keeps the length. The size check still calls the model ready, so
  // the failure comes from the engine.
  await writeFile(join(modelsFolder, "accurate.bin"), Buffer.from(accurate).fill(0xff, 4, 48));
  await expect(service.transcribe(twoSeconds, "accurate", "en")).rejects.toThrow();
  expect(await service.transcribe(twoSeconds, "fast", "en")).toBe("Run the tests");
});

test("a model is released after five idle minutes, but never while it is in use", async () => {
  const { service } = await openService();
  await service.download("fast");
  // Only these two functions are faked, since the speech process needs the rest to work as usual.
  // It is done before the first transcription, so that its idle timer is a fake one.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const release = vi.spyOn(SpeechEngine.prototype, "release");
  await service.transcribe(twoSeconds, "fast", "en");

  // Taken before the spy replaces it, so that the mock can still run the real transcription.
  const { transcribe } = SpeechEngine.prototype;
  vi.spyOn(SpeechEngine.prototype, "transcribe").mockImplementationOnce(function (
    this: SpeechEngine,
    request,
  ) {
    // Passes the five minutes of the timer left by the first transcription. Had the second one not
    // cleared it, the engine would be released here, in the middle of its work.
    vi.advanceTimersByTime(6 * 60_000);
    return transcribe.call(this, request);
  });
  expect(await service.transcribe(twoSeconds, "fast", "en")).toBe("Run the tests");
  expect(release).not.toHaveBeenCalled();
  vi.advanceTimersByTime(5 * 60_000);
  expect(release).toHaveBeenCalledOnce();
});

// The first row has the right length but the wrong content, so only the digest can expose it.
// `download` does not reject in any of these cases: the error arrives in the returned status.
test.each([
  ["other bytes", Buffer.alloc(fast.length), undefined, "checksum"],
  ["too many bytes", Buffer.concat([fast, fast]), undefined, "checksum"],
  ["a cut connection", fast, "cut", "download_failed"],
  ["a missing file", undefined, undefined, "download_failed"],
] as const)("a download with %s leaves nothing behind", async (_, data, interruption, error) => {
  const { service, server, modelsFolder } = await openService();
  if (data) server.files.set("fast.bin", data);
  else server.files.clear();
  if (interruption) server.interruptions.set("fast.bin", interruption);
  expect(await service.download("fast")).toMatchObject({ state: "error", error, receivedBytes: 0 });
  expect(await readdir(modelsFolder)).toEqual([]);
});

test("a download shows its progress, keeps a second one from starting, and can be cancelled", async () => {
  const { service, server, modelsFolder } = await openService();
  // The server goes quiet halfway through the file, so the download stays open until it is
  // cancelled.
  server.interruptions.set("fast.bin", "silence");
  const download = service.download("fast");
  await expect
    .poll(() => service.status("fast"))
    .toMatchObject({ state: "downloading", receivedBytes: fast.length >> 1 });
  // Returns at once without starting anything, and does not disturb the first download.
  expect(await service.download("accurate")).toMatchObject({ state: "missing" });
  await service.cancelDownload();
  expect(await download).toMatchObject({ state: "missing" });
  expect(await readdir(modelsFolder)).toEqual([]);
});

// At 32 bytes a millisecond, 12,798 bytes last 399.94 ms and pass, while 12,766 last 398.94 ms and
// are too short. 3,840,000 bytes are exactly two minutes; one millisecond more is too long. 12,801
// is long enough but an odd number of bytes.
test.each([
  [0, "invalid"],
  [12_801, "invalid"],
  [12_766, "too_short"],
  [12_798, undefined],
  [3_840_000, undefined],
  [3_840_032, "too_long"],
])("a recording of %i bytes: %s", (bytes, problem) => {
  expect(checkPcmDuration(bytes)).toBe(problem);
});

// Brackets around the whole text or a sound mark are removed, but "(a) and (b)" shows that
// ordinary brackets inside a sentence stay.
test.each([
  [" [BLANK_AUDIO] ", ""],
  ["(wind blowing).", ""],
  ["one ♪♫ two\n[laughs]", "one two"],
  ["(a) and (b)", "(a) and (b)"],
])("the transcript %j becomes %j", (raw, text) => {
  expect(cleanTranscript(raw)).toBe(text);
});

// The prompt would answer "granted", so a result of "denied" proves that it was not shown.
test.each<[MicrophoneStatus, MicrophoneStatus]>([
  ["not-determined", "granted"],
  ["denied", "denied"],
])("macOS asks for the microphone only once: %s becomes %s", async (before, after) => {
  const microphone = createMicrophone("darwin", async (shouldAsk) => (shouldAsk ? "granted" : before));
  expect(await microphone.request()).toBe(after);
});
