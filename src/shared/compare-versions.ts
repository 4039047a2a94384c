/**
 * Negative when `first` is older. A leading "v" and build metadata are ignored, missing numbers count as 0,
 * and a pre-release comes before its release.
 */
export function compareVersions(first: string, second: string): number {
  const a = parseVersion(first);
  const b = parseVersion(second);
  const difference = a.numbers.map((number, index) => number - (b.numbers[index] ?? 0)).find(Boolean);
  if (difference) return Math.sign(difference);
  if (a.preRelease === b.preRelease) return 0;
  if (!a.preRelease || !b.preRelease) return a.preRelease ? -1 : 1;
  return a.preRelease < b.preRelease ? -1 : 1;
}

function parseVersion(text: string) {
  const [withoutBuild = ""] = text.trim().replace(/^v/, "").split("+");
  const [release = "", ...suffix] = withoutBuild.split("-");
  const parts = release.split(".");
  return { numbers: [0, 1, 2, 3].map((index) => Number(parts[index]) || 0), preRelease: suffix.join("-") };
}
