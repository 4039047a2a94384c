/** Reads lines such as NAME=value. A value may stand in quotes; other lines mean nothing. */
export function parseEnvironment(text: string): Readonly<Record<string, string>> {
  const variables = text.split(/\r?\n/).flatMap((line) => {
    const [, name, value = ""] = /^([A-Za-z_][A-Za-z0-9_]*)=(.*)$/.exec(line.trim()) ?? [];
    return name ? [[name, value.replace(/^(["'])(.*)\1$/, "$2")]] : [];
  });
  return Object.fromEntries(variables);
}
