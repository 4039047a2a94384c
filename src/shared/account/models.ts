export interface Model {
  /** A model of the gateway, or "local:" and the id of a local agent. */
  readonly id: string;
  /** The gateway itself chooses a model. */
  readonly auto?: true;
  /** Stands for a coding agent on this computer. */
  readonly local?: true;
  readonly name: string;
  readonly provider: string;
  /** Tokens that this connection accepts, and tokens that the model itself could take. */
  readonly context: number | null;
  readonly capacity: number | null;
  /** USD for a million tokens; null without a price. */
  readonly inputPerMillion: number | null;
  readonly outputPerMillion: number | null;
  readonly cachedInputPerMillion: number | null;
}

/** Without a connection the list still holds the agents on this computer. */
export interface ModelList {
  readonly ok: boolean;
  readonly models: readonly Model[];
  readonly error?: string;
}
