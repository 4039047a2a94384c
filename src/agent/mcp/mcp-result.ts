import type { CallToolResult, ContentBlock } from "@modelcontextprotocol/sdk/types.js";
import type { ToolContentBlock, ToolOutput } from "../tool.ts";
import { McpFailure } from "./mcp-failure.ts";

// Results can be of any size, but a model's context is limited.
const longestText = 100_000;
/** A model refuses the whole request for an image of another type. */
const readableImage = /^image\/(?:png|jpeg|gif|webp)$/;

/** Converts a server's result into what the agent reads. Throws if the result reports a failure. */
export function readMcpResult(result: Partial<CallToolResult>, mask: (text: string) => string): ToolOutput {
  const blocks = (result.content ?? []).map(readBlock);
  const text = blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n");
  // Servers repeat their content blocks in `structuredContent`, images included.
  const hasOnlyStructure = blocks.length === 0 && result.structuredContent !== undefined;
  const answer = cut(mask(hasOnlyStructure ? JSON.stringify(result.structuredContent) : text));
  if (result.isError)
    throw new McpFailure(answer || "The server reported a failure without a reason.", "refused");
  const images = blocks.filter((block) => block.type === "image");
  if (images.length === 0) return answer;
  return answer ? [{ type: "text", text: answer }, ...images] : images;
}

function readBlock(block: ContentBlock): ToolContentBlock {
  switch (block.type) {
    case "text":
      return { type: "text", text: block.text };
    case "image":
      if (!readableImage.test(block.mimeType)) return { type: "text", text: `[image, ${block.mimeType}]` };
      return { type: "image", data: block.data, mediaType: block.mimeType };
    case "audio":
      return { type: "text", text: `[audio, ${block.mimeType}]` };
    case "resource_link":
      return { type: "text", text: `${block.name}: ${block.uri}` };
    case "resource": {
      const { resource } = block;
      return { type: "text", text: "text" in resource ? resource.text : `[binary data of ${resource.uri}]` };
    }
  }
}

function cut(text: string): string {
  if (text.length <= longestText) return text;
  return `${text.slice(0, longestText)}…\n[${text.length - longestText} more characters were left out.]`;
}
