const cooldownMs = 10 * 60 * 1000;

/** Models that failed as a substitute for another one. They are not used again for a while. */
export class ModelCooldowns {
  private readonly ends = new Map<string, number>();

  coolDown(modelId: string): void {
    this.ends.set(modelId, Date.now() + cooldownMs);
  }

  /** Returns the model, or undefined if it is on cooldown. */
  available(modelId: string | undefined): string | undefined {
    if (!modelId || (this.ends.get(modelId) ?? 0) > Date.now()) return undefined;
    this.ends.delete(modelId);
    return modelId;
  }
}
