/** The files of native/helper, by their paths in that folder. */
export type NativeFiles = Readonly<Record<string, string>>;

/** The helper's logic, which is the same on every system. */
export const logicFolders = ["common/", "protocol/", "elements/", "desktop/"];

/** Each file has its `using` lines inside its namespace, so that files can simply be joined. */
export const joinSources = (files: NativeFiles, beginnings: readonly string[]): string =>
  Object.keys(files)
    .filter((path) => path.endsWith(".cs") && beginnings.some((beginning) => path.startsWith(beginning)))
    .sort()
    .map((path) => files[path])
    .join("\n");

export const helperSource = (files: NativeFiles, system: "windows" | "linux"): string =>
  joinSources(files, [...logicFolders, `${system}/`]);

/** The whole input helper travels on a command line, which Windows limits to 32,767 characters. */
export const inputHelperScript = (files: NativeFiles): string =>
  [
    "$ErrorActionPreference = 'Stop'",
    "Add-Type -Language CSharp -ReferencedAssemblies System.Web.Extensions, System.Core -TypeDefinition @'",
    compact(joinSources(files, ["common/", "input-helper/", "windows/win32-input.cs"])),
    "'@",
    "[Tavrino.TavrinoInput]::Serve()",
  ].join("\n");

/** Without comments, indentation and empty lines. */
export const compact = (source: string): string =>
  source
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "" && !line.startsWith("//"))
    .join("\n");
