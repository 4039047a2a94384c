/** What git accepts as the name of a branch, but for details that git itself will tell. */
export function isValidBranchName(text: string): boolean {
  const name = text.trim();
  return (
    name.length <= 240 &&
    name !== "@" &&
    !name.startsWith("-") &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: git refuses them.
    !/[\x00-\x20\x7f~^:?*[\\]|\.\.|@\{/.test(name) &&
    name.split("/").every((part) => part !== "" && !/^\.|\.$|\.lock$/.test(part))
  );
}
