/** Those who want to hear of one kind of event. The same function may be added twice, and leaves as often. */
export class Listeners<Details extends unknown[] = [], Answer = void> {
  private readonly listeners = new Set<(...details: Details) => Answer>();

  readonly add = (listener: (...details: Details) => Answer): (() => void) => {
    const own = (...details: Details) => listener(...details);
    this.listeners.add(own);
    return () => this.listeners.delete(own);
  };

  tell(...details: Details): Answer[] {
    return [...this.listeners].map((listener) => listener(...details));
  }
}
