export interface DirEntry {
  readonly name: string;
  /** Relative to the project, with "/" between folders. */
  readonly path: string;
  /** False for a link, also one to a folder. */
  readonly dir: boolean;
  /** Agents may not read it. */
  readonly agentIgnored?: true;
}

export interface FileContent {
  /** As it was asked for. */
  readonly path: string;
  /** Empty when the file is binary or too large. */
  readonly content: string;
  readonly mtimeMs: number;
  readonly binary: boolean;
  readonly tooLarge: boolean;
  /** The whole file, for images. */
  readonly dataUrl?: string;
}

export interface SearchResult {
  readonly hits: readonly SearchHit[];
  readonly truncated: boolean;
}

export interface SearchHit {
  readonly path: string;
  /** From 1. */
  readonly line: number;
  readonly text: string;
}
