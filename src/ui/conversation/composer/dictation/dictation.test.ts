/*
 * Tests dictation from the button press to the text in the composer, with a fake bridge and a fake
 * microphone. `open` builds a dictation whose steps answer at once and report their names first,
 * so a test can cancel or throw in the middle of one. The last tests check the pure parts: putting
 * text at the caret, and turning samples into 16-bit PCM.
 */
import { expect, test, vi } from "vitest";
import type { DictationStatus } from "../../../../shared/system/dictation.ts";
import { createDictation, type DictationParts } from "./dictation.ts";
import { insertAtCaret } from "./insert-at-caret.ts";
import { encodeRecording } from "./pcm.ts";
import { microphoneProblem } from "./recorder.ts";

type Orvane = DictationParts["orvane"];

const status: DictationStatus = {
  model: "fast",
  state: "ready",
  receivedBytes: 1,
  totalBytes: 1,
  mic: "unknown",
};
/**
 * A timer fires only after the promise callbacks already queued, so one turn is enough for a whole
 * chain of fakes that answer at once.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

function open(answers: Partial<Orvane> = {}, onWait: (step: string) => void = () => {}) {
  const microphone = { isOpen: false };
  const onText = vi.fn();
  const answer =
    <Value>(step: string, value: Value) =>
    async () => {
      onWait(step);
      return value;
    };
  // Serves as both `cancel` and `finish` of the fake recorder, so `isOpen` tells that the
  // microphone was closed, not by which of the two.
  const close = () => {
    microphone.isOpen = false;
    return new Uint8Array();
  };
  const dictation = createDictation({
    orvane: {
      dictationStatus: answer("status", status),
      dictationRequestMic: answer("permission", { ok: true, mic: "unknown" }),
      dictationTranscribe: answer("transcription", { ok: true, text: "hello" }),
      ...answers,
    } as Orvane,
    async startRecording() {
      onWait("microphone");
      microphone.isOpen = true;
      return { level: () => 0, cancel: close, finish: close };
    },
    onText,
  });
  /** Starts a recording, and ends it if it has begun. */
  const dictate = async () => {
    dictation.press();
    await nextTurn();
    // Without this check, a start that failed would be back at "idle", and the second press would
    // start again and wipe the message under test.
    if (dictation.store.get().phase === "recording") dictation.press();
    await nextTurn();
  };
  return { dictation, microphone, onText, dictate };
}

test.each([
  ["status", []],
  ["permission", []],
  ["microphone", []],
  ["transcription", []],
  ["no step", [["hello"]]],
])("a button that goes away during %s delivers %j, with the microphone closed", async (step, texts) => {
  // In the "microphone" case the cancellation comes before the fake sets `isOpen`, so the test
  // passes only if the recorder that arrives late is closed too. "no step" matches no name, so
  // nothing is cancelled and the text arrives.
  const { dictation, microphone, onText, dictate } = open({}, (now) => now === step && dictation.cancel());
  await dictate();
  expect(microphone.isOpen).toBe(false);
  expect(onText.mock.calls).toEqual(texts);
});

test.each<[Partial<Orvane>, string]>([
  [{ dictationRequestMic: async () => ({ ok: true, mic: "denied" }) }, "micDenied"],
  [{ dictationTranscribe: async () => ({ ok: false, error: "too_short" }) }, "tooShort"],
  [{ dictationTranscribe: async () => ({ ok: false, error: "The speech engine ended" }) }, "failed"],
  [{ dictationTranscribe: async () => ({ ok: true, text: "" }) }, "nothingHeard"],
])("failure %# has its message", async (answers, message) => {
  const { dictation, dictate } = open(answers);
  await dictate();
  expect(dictation.store.get()).toMatchObject({ phase: "idle", message });
});

test.each([
  ["NotFoundError", "noMicrophone"],
  ["NotReadableError", "micInUse"],
  ["NotAllowedError", "micDenied"],
])("a microphone that fails to open with %s has the message %s", async (name, message) => {
  const problem = microphoneProblem(new DOMException("Could not start audio source", name));
  const { dictation, dictate } = open({}, (step) => {
    if (step === "microphone") throw new Error(problem);
  });
  await dictate();
  expect(dictation.store.get()).toMatchObject({ phase: "idle", message });
});

test("a click leaves the recording running, and the end of a long press finishes it", async () => {
  // The clock stands at 0 when the recording starts, so the mocked values are the held times
  // themselves: 500 ms still counts as a click, 501 as a long press.
  const now = vi.spyOn(performance, "now").mockReturnValue(0);
  const { dictation, microphone } = open();
  dictation.press();
  await nextTurn();
  const isOpenAfterRelease = [500, 501].map((heldMs) => {
    now.mockReturnValue(heldMs);
    dictation.release();
    return microphone.isOpen;
  });
  now.mockRestore();
  expect(isOpenAfterRelease).toEqual([true, false]);
});

test.each([
  ["abcd", 2, 2, "ab hello cd", 8],
  ["", 0, 0, "hello", 5],
  ["a old\nb", 2, 5, "a hello\nb", 7],
])("dictating into %j from %i to %i gives %j", (before, start, end, text, caret) => {
  expect(insertAtCaret(before, start, end, "hello")).toMatchObject({ text, caret });
});

// From 24,000 Hz the ratio is 1.5, so six samples become four, read at positions 0, 1.5, 3 and
// 4.5. Position 1.5 lies between -0.25 and -0.75, which gives -0.5 and thus -16,384. Those two
// samples are in different blocks, so the seam is covered as well.
test.each([
  [16_000, [-1, 1, 1.5, 0.5], [-32_768, 32_767, 32_767, 16_384]],
  [24_000, [0, -0.25, -0.75, 1, 1, 1], [0, -16_384, 32_767, 32_767]],
])("at %i Hz the samples %j become %j", (rate, samples, expected) => {
  const blocks = [samples.slice(0, 2), samples.slice(2)].map((block) => new Float32Array(block));
  expect([...new Int16Array(encodeRecording(blocks, rate).buffer)]).toEqual(expected);
});

test("a recording that ran into the limit holds exactly two minutes", () => {
  // Of 121 seconds 120 are kept: 120 × 16,000 samples of two bytes each are 3,840,000 bytes.
  expect(encodeRecording([new Float32Array(121 * 44_100)], 44_100).length).toBe(3_840_000);
});
