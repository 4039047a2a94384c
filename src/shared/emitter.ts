export type Unsubscribe = () => void;

/** One kind of event. Both functions may be passed on without their emitter. */
export class Emitter<Details extends unknown[] = [], Result = void> {
  private readonly subscriptions = new Set<{ readonly listener: (...details: Details) => Result }>();

  /** A function that subscribes twice is called twice. */
  readonly subscribe = (listener: (...details: Details) => Result): Unsubscribe => {
    const subscription = { listener };
    this.subscriptions.add(subscription);
    return () => void this.subscriptions.delete(subscription);
  };

  /** Calls the listeners in the order in which they subscribed, and returns their results. */
  readonly emit = (...details: Details): Result[] =>
    [...this.subscriptions].map(({ listener }) => listener(...details));

  clear(): void {
    this.subscriptions.clear();
  }
}
