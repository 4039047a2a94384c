/** Whether git accepts this branch name, apart from rare rules that git itself reports. */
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
