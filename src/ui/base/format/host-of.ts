/** The host of a web address, as people name a server; what is no address stays as it is. */
export function hostOf(address: string): string {
  try {
    return new URL(address).host;
  } catch {
    return address;
  }
}
