const kilobyte = 1024;
const megabyte = kilobyte ** 2;
const gigabyte = kilobyte ** 3;

/** The size of one file; megabytes are the largest unit. */
export function formatByteSize(bytes: number): string {
  if (bytes < kilobyte) return `${bytes} B`;
  return bytes < megabyte ? `${(bytes / kilobyte).toFixed(1)} KB` : `${(bytes / megabyte).toFixed(1)} MB`;
}

/** The size of a folder. */
export const formatStorageSize = (bytes: number): string =>
  bytes < gigabyte ? formatByteSize(bytes) : `${(bytes / gigabyte).toFixed(2)} GB`;
