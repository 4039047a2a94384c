import { type ChildProcess, spawn } from "node:child_process";
import type { SpeechRequest, SpeechResponse } from "./speech-protocol.ts";

const keptOutputLength = 2_000;

/** One speech process with its model. Ending the process is what frees the model's memory. */
export class SpeechEngine {
  readonly modelPath: string;
  private readonly child: ChildProcess;
  private readonly ended: Promise<SpeechResponse>;
  private isReleased = false;
  private output = "";

  /** `program` holds the arguments that make Node run the speech process. */
  constructor(program: readonly string[], modelPath: string) {
    this.modelPath = modelPath;
    this.child = spawn(process.execPath, [...program, modelPath], {
      stdio: ["ignore", "ignore", "pipe", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    this.child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      this.output = (this.output + text).slice(-keptOutputLength);
    });
    this.ended = new Promise((resolve) => {
      this.child.on("error", ({ message }) => resolve({ error: message }));
      this.child.on("close", (code, signal) =>
        resolve({ error: `The speech engine ended (${signal ?? code})` }),
      );
    });
  }

  get isRunning(): boolean {
    return this.child.connected && !this.isReleased;
  }

  /** One request at a time. After a failure the engine is released. */
  async transcribe(request: SpeechRequest): Promise<string> {
    const answered = new Promise<SpeechResponse>((resolve) => this.child.once("message", resolve));
    this.child.send(request);
    const response = await Promise.race([answered, this.ended]);
    if ("text" in response) return response.text;
    const wasReleased = this.isReleased;
    await this.release();
    if (!wasReleased) console.error(`Transcription failed: ${response.error}\n${this.output}`);
    throw new Error(response.error);
  }

  async release(): Promise<void> {
    this.isReleased = true;
    this.child.kill("SIGKILL");
    await this.ended;
  }
}
