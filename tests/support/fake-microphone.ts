import { join } from "node:path";
import { runChild } from "../../src/shared/node/run-child.ts";
import { browserWithFlags } from "./browser-with-flags.ts";

/** Returns a browser for TAVRINO_BROWSER whose microphone hears this sentence again and again. */
export async function browserThatHears(folder: string, sentence: string): Promise<string> {
  const speech = join(folder, "speech.wav");
  const { code, stderr } = await runChild("espeak-ng", ["-w", speech, sentence]);
  if (code !== 0) throw new Error(String(stderr));
  return browserWithFlags(folder, [
    "--use-fake-device-for-media-stream",
    `--use-file-for-fake-audio-capture=${speech}`,
  ]);
}
