/*
 * Assembles a model file in memory as one buffer: integers for the header, a zeroed table, the
 * vocabulary, then the named tensors. Two decoder tables carry the sentence together: the row of a
 * position picks a column, and the embedding has a large value in that column for the token due
 * there. `block` and `layer` expand a name into its tensors, and `tensor` fills in zeros unless it
 * is given values.
 */
import { createHash } from "node:crypto";
import type { DictationModelSpec } from "../../../../shared/system/dictation.ts";

const width = 8;
const vocabularySize = 51_865;
const textContext = 448;
const tokens = { firstTimestamp: 50_364, lastTimestamp: 51_864, end: 50_257 };

/**
 * A tiny Whisper model in GGML format that hears the same sentence, of at most five words, in any sound.
 * All weights are zero except those that map each position of the output to one token.
 */
export function syntheticModel(sentence: string): Buffer {
  // For "hello world" the words are " ", " hello" and " world", so the ids are 1 and 2 and the
  // sequence has five tokens.
  const words = [" ", ...sentence.split(" ").map((word) => ` ${word}`)];
  const wordIds = words.slice(1).map((_, index) => index + 1);
  const sequence = [tokens.firstTimestamp, ...wordIds, tokens.lastTimestamp, tokens.end];
  const embedding = new Float32Array(width * vocabularySize);
  // Each entry takes one of the 8 columns. The three markers leave room for five words; a ninth
  // entry would land in the next token's row.
  for (const [column, token] of sequence.entries()) embedding[token * width + column] = 10;
  const positions = new Float32Array(width * textContext);
  // With five tokens, rows 2 to 6 pick columns 0 to 4, and later rows stay on column 4, the end
  // token.
  for (let row = 2; row < textContext; row++)
    positions[row * width + Math.min(row - 2, sequence.length - 1)] = 1000;

  return Buffer.concat([
    integers(0x67676d6c, vocabularySize, 1500, width, 1, 1, textContext, width, 1, 1, 80, 0),
    integers(80, 201),
    Buffer.alloc(4 * 80 * 201),
    integers(words.length),
    ...words.flatMap((word) => [integers(Buffer.byteLength(word)), Buffer.from(word)]),
    tensor("encoder.positional_embedding", [width, 1500]),
    ...layer("encoder.conv1", [3, 80, width], [1, width]),
    ...layer("encoder.conv2", [3, width, width], [1, width]),
    ...layer("encoder.ln_post", [width]),
    ...block("encoder.blocks.0", ["attn"]),
    tensor("decoder.positional_embedding", [width, textContext], positions),
    tensor("decoder.token_embedding.weight", [width, vocabularySize], embedding),
    tensor("decoder.ln.weight", [width], new Float32Array(width).fill(1)),
    tensor("decoder.ln.bias", [width]),
    ...block("decoder.blocks.0", ["attn", "cross_attn"]),
  ]);
}

export const describeModel = (file: string, data: Buffer): DictationModelSpec => ({
  file,
  bytes: data.length,
  sha256: createHash("sha256").update(data).digest("hex"),
});

const block = (name: string, attentions: readonly string[]) => [
  ...layer(`${name}.mlp_ln`, [width]),
  ...layer(`${name}.mlp.0`, [width, 4 * width], [4 * width]),
  ...layer(`${name}.mlp.2`, [4 * width, width]),
  ...attentions.flatMap((attention) => [
    ...layer(`${name}.${attention}_ln`, [width]),
    tensor(`${name}.${attention}.key.weight`, [width, width]),
    ...["query", "value", "out"].flatMap((part) => layer(`${name}.${attention}.${part}`, [width, width])),
  ]),
];

const layer = (name: string, weightSizes: number[], biasSizes = [width]) => [
  tensor(`${name}.weight`, weightSizes),
  tensor(`${name}.bias`, biasSizes),
];

/**
 * `values` must own its whole buffer, because `values.buffer` ignores the offset and length of a
 * view.
 */
function tensor(
  name: string,
  sizes: number[],
  values = new Float32Array(sizes.reduce((a, b) => a * b)),
): Buffer {
  return Buffer.concat([
    integers(sizes.length, name.length, 0, ...sizes),
    Buffer.from(name),
    Buffer.from(values.buffer),
  ]);
}

const integers = (...values: number[]) => Buffer.from(new Int32Array(values).buffer);
