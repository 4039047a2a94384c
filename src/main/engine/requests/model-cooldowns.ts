const cooldownMs = 10 * 60 * 1000;

/** Models that failed when they stood in for another one. For a while nobody is given them again. */
export class ModelCooldowns {
  private readonly ends = new Map<string, number>();

  coolDown(modelId: string): void {
    this.ends.set(modelId, Date.now() + cooldownMs);
  }

  /** The model itself, unless it must rest or there is none. */
  available(modelId: string | undefined): string | undefined {
    if (!modelId || (this.ends.get(modelId) ?? 0) > Date.now()) return undefined;
    this.ends.delete(modelId);
    return modelId;
  }
}
