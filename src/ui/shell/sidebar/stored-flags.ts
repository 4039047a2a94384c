/** Small switches that a window keeps over restarts. */
export function readStoredFlag(key: string, usual: boolean): boolean {
  try {
    const stored = localStorage.getItem(key);
    return stored === null ? usual : stored === "1";
  } catch {
    return usual;
  }
}

export function writeStoredFlag(key: string, value: boolean): void {
  try {
    localStorage.setItem(key, value ? "1" : "0");
  } catch {
    // The last one that was written holds next time.
  }
}
