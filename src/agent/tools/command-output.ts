import { stripVTControlCharacters } from "node:util";
import { firstPart, lastPart } from "./cut-text.ts";

const maxHead = 10_000;
const maxTail = 20_000;

/** A command ended with another exit code than 0. The message is what the model reads. */
export class CommandExitError extends Error {
  override readonly name = "CommandExitError";
  readonly code: number;
  readonly output: string;

  constructor(code: number, output: string) {
    super(`The command ended with exit code ${code}.\n\n${output || "(no output)"}`);
    this.code = code;
    this.output = output;
  }
}

/** Contact with a running command was lost. The message, which is what the model reads, holds what had arrived. */
export class CommandLostError extends Error {
  override readonly name = "CommandLostError";
}

/** The output as a terminal would show it in the end; of a long one, the beginning and the end. */
export function truncateCommandOutput(text: string): string {
  const clean = asShown(text);
  return clean.length <= maxHead + maxTail ? clean : joinEnds(clean, clean, clean.length);
}

/** The outputs of one call's commands. Together they hold at most twice what a single command may write. */
export function joinCommandOutputs(outputs: readonly string[]): string {
  // Short outputs leave their unused room to the long ones.
  let room = 2 * (maxHead + maxTail);
  let limit = room;
  const lengths = outputs.map(({ length }) => length).sort((a, b) => a - b);
  for (const [index, length] of lengths.entries()) {
    limit = Math.floor(room / (lengths.length - index));
    if (length > limit) break;
    room -= length;
  }
  const cut = (output: string) =>
    output.length > limit ? joinEnds(output, output, output.length, limit) : output;
  return outputs.filter(Boolean).map(cut).join("\n\n");
}

/** Collects a command's output in bounded memory, dropping the middle of a long one. */
export class CommandOutput {
  private head: Buffer[] = [];
  private headSize = 0;
  private tail: Buffer[] = [];
  private tailSize = 0;
  private total = 0;

  add(chunk: Buffer): void {
    this.total += chunk.length;
    const rest = chunk.subarray(Math.max(0, maxKept - this.headSize));
    if (rest.length < chunk.length) {
      this.head.push(chunk.subarray(0, chunk.length - rest.length));
      this.headSize += chunk.length - rest.length;
    }
    if (rest.length === 0) return;
    this.tail.push(rest);
    this.tailSize += rest.length;
    while (this.tailSize - (this.tail[0]?.length ?? 0) >= maxKept) {
      this.tailSize -= this.tail.shift()?.length ?? 0;
    }
  }

  get isEmpty(): boolean {
    return this.total === 0;
  }

  /** Returns the output since the last call. */
  take(): string {
    const [head, tail] = [Buffer.concat(this.head), Buffer.concat(this.tail)];
    const isWhole = head.length + tail.length === this.total;
    const text = isWhole
      ? truncateCommandOutput(decode(Buffer.concat([head, tail])))
      : joinEnds(asShown(decode(head)), asShown(decode(tail)), this.total);
    this.head = [];
    this.tail = [];
    this.headSize = 0;
    this.tailSize = 0;
    this.total = 0;
    return text;
  }
}

/** More than is shown, because control characters and progress lines are removed later. */
const maxKept = 128 * 1024;

/** A cut may have split a character; its fragments are dropped. */
const decode = (bytes: Buffer) =>
  new TextDecoder().decode(bytes, { stream: true }).replace(/^\ufffd{1,3}/, "");

function joinEnds(head: string, tail: string, total: number, limit = maxHead + maxTail): string {
  const headLength = Math.floor((limit * maxHead) / (maxHead + maxTail));
  const start = firstPart(head, headLength).replace(/\n[^\n]*$/, "");
  const end = lastPart(tail, limit - headLength).replace(/^[^\n]*\n/, "");
  const left = Math.max(0, total - start.length - end.length);
  return `${start}\n\n[… about ${left} characters left out …]\n\n${end}`.trimEnd();
}

/** Without colours, and with the last state of lines that a progress display wrote again and again. */
function asShown(text: string): string {
  const lines = stripVTControlCharacters(text).split("\n");
  return lines
    .map((line) => {
      const end = line.endsWith("\r") ? line.length - 1 : line.length;
      return line.slice(line.lastIndexOf("\r", end - 1) + 1, end).replace(otherControls, " ");
    })
    .join("\n")
    .trimEnd();
}

/** NUL between file names, for example. Gateways may refuse such characters. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const otherControls = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/g;
