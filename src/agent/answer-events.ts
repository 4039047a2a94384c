import type { AgentEvent } from "./events.ts";
import type { TextBlock } from "./history.ts";
import type { AnswerListener } from "./model-answer.ts";

/** Emits events for an answer as it streams in, and accumulates its text. */
export class AnswerEvents implements AnswerListener {
  readonly texts: TextBlock[] = [];
  private text = "";
  private open?: "text" | "reasoning";

  private readonly emit: (event: AgentEvent) => void;

  constructor(emit: (event: AgentEvent) => void) {
    this.emit = emit;
  }

  onText(piece: string): void {
    // Blank lines before a tool call are dropped: providers reject whitespace-only text in later requests.
    if (this.open !== "text" && !piece.trim()) return;
    this.begin("text");
    this.text += piece;
    this.emit({ type: "content_start", contentType: "text", accumulated: this.text });
  }

  onReasoning(piece: string): void {
    this.begin("reasoning");
    this.emit({ type: "content_start", contentType: "reasoning", reasoning: piece });
  }

  end(): void {
    const { open, text } = this;
    this.open = undefined;
    this.text = "";
    if (open === "reasoning") this.emit({ type: "content_end", contentType: "reasoning" });
    if (open !== "text") return;
    this.texts.push({ type: "text", text });
    this.emit({ type: "content_end", contentType: "text", text });
  }

  private begin(kind: "text" | "reasoning"): void {
    if (this.open === kind) return;
    this.end();
    this.open = kind;
  }
}
