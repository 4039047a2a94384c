/** What was said in a session, in a form that belongs to no provider. */
export interface HistoryMessage {
  readonly role: "user" | "assistant";
  readonly content: string | readonly HistoryBlock[];
}

export type HistoryBlock = TextBlock | ImageBlock | ToolUseBlock | ToolResultBlock;

export interface TextBlock {
  readonly type: "text";
  readonly text: string;
}

export interface ImageBlock {
  readonly type: "image";
  /** Base64. */
  readonly data: string;
  readonly mediaType: string;
}

/** Stands in assistant messages. */
export interface ToolUseBlock {
  readonly type: "tool_use";
  readonly id: string;
  readonly name: string;
  readonly input: unknown;
}

/** Stands in user messages, after the call it answers. */
export interface ToolResultBlock {
  readonly type: "tool_result";
  readonly tool_use_id: string;
  /** A list only when the tool answered with images. */
  readonly content: string | readonly (TextBlock | ImageBlock)[];
  readonly is_error?: true;
}
