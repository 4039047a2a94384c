/** Tracks what the application holds of the system, so that whatever is left can be released at the end. */
export class Releases {
  private readonly held = new Set<() => void>();

  /** Returns a function that calls `release` at most once. */
  add(release: () => void): () => void {
    const releaseOnce = () => {
      if (this.held.delete(releaseOnce)) release();
    };
    this.held.add(releaseOnce);
    return releaseOnce;
  }

  releaseAll(): void {
    for (const release of [...this.held]) release();
  }
}
