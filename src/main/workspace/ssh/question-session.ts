import { PassThrough } from "node:stream";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import type { SshClient } from "./ssh-client.ts";
import { SshConnectionError } from "./ssh-failure.ts";

/** Fields of which none is empty. */
export type Answer = readonly string[];

const timeoutMs = 20_000;
/** As long as ssh itself keeps a connection. */
const idleMs = 600_000;

/**
 * Asks a script on a server, which stays open meanwhile: to start it takes several round trips, and an answer only
 * one. The script reads a question from each line, and ends each field of its answers, and each answer, with a NUL.
 */
export class QuestionSession {
  private readonly open: () => OpenScript;
  private current: OpenScript | undefined;
  private last: Promise<unknown> = Promise.resolve();

  constructor(client: SshClient, connection: SshConnection, script: string) {
    this.open = () => new OpenScript(client, connection, script);
  }

  /** Returns an answer for each line. */
  ask(lines: readonly string[]): Promise<readonly Answer[]> {
    const answers = this.last.then(() => this.askNow(lines));
    this.last = answers.catch(() => {});
    return answers;
  }

  dispose(): void {
    this.current?.close();
  }

  private async askNow(lines: readonly string[]): Promise<readonly Answer[]> {
    // It closes when it is idle, and whenever the connection does.
    if (this.current?.isClosed === false) {
      try {
        return await this.current.ask(lines);
      } catch (error) {
        if (!(error instanceof SshConnectionError) || error.failure === "unreachable") throw error;
      }
    }
    this.current = this.open();
    return this.current.ask(lines);
  }
}

class OpenScript {
  isClosed = false;
  private readonly connection: SshConnection;
  private readonly input = new PassThrough();
  private readonly aborting = new AbortController();
  /** Rejects when the script has ended. */
  private readonly end: Promise<never>;
  private rest = Buffer.alloc(0);
  private fields: string[] = [];
  private take: (answer: Answer) => void = () => {};
  private idleTimer: NodeJS.Timeout | undefined;

  constructor(client: SshClient, connection: SshConnection, script: string) {
    this.connection = connection;
    const onOutput = (chunk: Buffer, stream: "stdout" | "stderr") => {
      if (stream === "stdout") this.read(chunk);
    };
    const { signal } = this.aborting;
    this.end = client.talk(connection, script, { input: this.input, signal, onOutput }).then(
      ({ stderr }) => {
        this.isClosed = true;
        throw new SshConnectionError("disconnected", connection.name, stderr);
      },
      (error) => {
        this.isClosed = true;
        throw error;
      },
    );
    this.end.catch(() => {});
  }

  async ask(lines: readonly string[]): Promise<readonly Answer[]> {
    clearTimeout(this.idleTimer);
    const limit = setTimeout(() => this.aborting.abort(), timeoutMs);
    try {
      const complete = new Promise<readonly Answer[]>((resolve) => {
        const answers: Answer[] = [];
        this.take = (answer) => {
          answers.push(answer);
          if (answers.length === lines.length) resolve(answers);
        };
      });
      this.input.write(lines.join(""));
      return await Promise.race([complete, this.end]);
    } catch (error) {
      if (!this.aborting.signal.aborted) throw error;
      const reason = `No answer after ${timeoutMs / 1_000} seconds.`;
      throw new SshConnectionError("unreachable", this.connection.name, reason);
    } finally {
      clearTimeout(limit);
      this.idleTimer = setTimeout(() => this.close(), idleMs).unref();
    }
  }

  /** The script ends with its input. */
  close(): void {
    this.isClosed = true;
    clearTimeout(this.idleTimer);
    this.input.end();
  }

  private read(chunk: Buffer): void {
    const output = Buffer.concat([this.rest, chunk]);
    const end = output.lastIndexOf(0) + 1;
    this.rest = output.subarray(end);
    for (const field of output.toString("utf8", 0, end).split("\0").slice(0, -1)) {
      if (field !== "") this.fields.push(field);
      else {
        const answer = this.fields;
        this.fields = [];
        this.take(answer);
      }
    }
  }
}
