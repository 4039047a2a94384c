/**
 * Carries a D-Bus error name, which replaces a missing message.
 */
export class BusError extends Error {
  /** Such as "org.freedesktop.DBus.Error.ServiceUnknown". */
  readonly kind: string;

  constructor(kind: string, message: string) {
    super(message || kind);
    this.kind = kind;
  }
}
