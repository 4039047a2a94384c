/** Node reads the system's time zone when it starts, and again only when this variable is written. */
export function refreshTimeZone(): void {
  const { TZ } = process.env;
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
}
