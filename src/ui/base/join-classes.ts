/**
 * Joins class names with spaces, leaving out false, undefined and empty ones.
 */
export function joinClasses(...names: readonly (string | false | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}
