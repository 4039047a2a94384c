/* The messages between the main process and the speech process, which gets its model's path as an argument. */

export interface SpeechRequest {
  readonly pcm: Uint8Array;
  readonly language: string;
}

export type SpeechResponse = { readonly text: string } | { readonly error: string };
