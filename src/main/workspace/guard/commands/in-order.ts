/**
 * Whether each pattern matches after the previous one. A single combined pattern would take quadratic time on
 * a text such as "git git git …".
 */
export function isInOrder(text: string, ...patterns: readonly RegExp[]): boolean {
  let rest = text;
  return patterns.every((pattern) => {
    const found = pattern.exec(rest);
    if (found) rest = rest.slice(found.index + found[0].length);
    return found !== null;
  });
}

/** The same within one part of a command line. */
export const isInOnePart = (line: string, ...patterns: readonly RegExp[]): boolean =>
  (patterns[0]?.test(line) ?? false) && line.split(/[|;&]/).some((part) => isInOrder(part, ...patterns));
