const versionPattern = /^\s*v?(\d+)\.(\d+)(?:\.(\d+))?\s*$/;

export const isAppVersion = (text: string): boolean => versionPattern.test(text);

/**
 * Compares releases as an organisation names them: what follows the first "-" does not count, and a
 * text that is no version equals every other, so that it never blocks anybody.
 */
export function compareAppVersions(first: string, second: string): number {
  const a = components(first);
  const b = components(second);
  if (!a || !b) return 0;
  return a.map((component, index) => component - (b[index] ?? 0)).find((difference) => difference !== 0) ?? 0;
}

function components(version: string): readonly number[] | undefined {
  const match = versionPattern.exec(version.split("-", 1)[0] ?? "");
  return match?.slice(1).map((digits) => Number(digits ?? 0));
}
