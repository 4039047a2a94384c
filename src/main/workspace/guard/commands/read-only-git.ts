import type { Place } from "../place.ts";
import type { Word } from "../shell/read-command.ts";
import { leavesFolder, valueLeavesFolder } from "./leaves-folder.ts";

type ArgumentTest = (args: readonly string[]) => boolean;

const names = (text: string): readonly string[] => text.split(/\s+/);

const leadingOptions = names("--no-pager -P --no-optional-locks --literal-pathspecs --no-replace-objects");
/** They write a file or run a program. Looking at signatures makes one write into the home folder. */
const forbiddenOptions = names(
  "--output --ext-diff --open-files-in-pager --exec --upload-pack --receive-pack --show-signature",
);
const showsSignature = /%G|%\(signature/;

/** Git accepts any prefix of a long option. */
const stands = (arg: string, options: readonly string[]) => {
  const name = arg.replace(/=.*/s, "");
  return name.length > 2 && options.some((option) => option.startsWith(name));
};

const always: ArgumentTest = () => true;

const subcommands: ReadonlyMap<string, ArgumentTest> = new Map([
  ...names("status diff log show shortlog blame describe rev-parse ls-files ls-tree version").map(
    (name): [string, ArgumentTest] => [name, always],
  ),
  [
    "cat-file",
    (args) =>
      args.some((arg) => /^-[tspe]$/.test(arg)) &&
      !args.some((arg) => arg.startsWith("--batch") || stands(arg, ["--batch", "--filters", "--textconv"])),
  ],
  // "-f" reads patterns from a file, which may stand right behind it.
  ["grep", (args) => !args.some((arg) => /^-[^-]*(?:O|f.)/.test(arg))],
  [
    "branch",
    listsOnly({
      flags: names(
        `-a -r -v -vv -l --list --all --remotes --verbose --show-current --no-color --color --column
        --no-column -i --ignore-case --omit-empty --abbrev`,
      ),
      values: names("--sort --format --contains --no-contains --merged --no-merged --points-at"),
      attachedValues: names("--color --abbrev"),
    }),
  ],
  [
    "tag",
    listsOnly({
      flags: names("-l --list -i --ignore-case --no-color --color --column --no-column --omit-empty"),
      values: names("--sort --format --contains --no-contains --merged --no-merged --points-at"),
      attachedValues: names("--color"),
      pattern: /^-n\d*$/,
    }),
  ],
  [
    "remote",
    (args) =>
      args.length === 0 ||
      (args.length === 1 && (args[0] === "-v" || args[0] === "--verbose")) ||
      (args.length === 2 && args[0] === "get-url" && !args[1]?.startsWith("-")),
  ],
]);

const makesNames: ReadonlySet<string> = new Set(["branch", "tag", "remote"]);

interface ListingOptions {
  readonly flags: readonly string[];
  readonly values: readonly string[];
  readonly attachedValues: readonly string[];
  readonly pattern?: RegExp;
}

/** Without "--list", an operand would be the name of something new. */
function listsOnly({ flags, values, attachedValues, pattern }: ListingOptions): ArgumentTest {
  return (args) => {
    // The value of another option is no "--list".
    const isListing = args.some(
      (arg, index) => (arg === "-l" || arg === "--list") && !values.includes(args[index - 1] ?? ""),
    );
    const rest = [...args];
    for (let arg = rest.shift(); arg !== undefined; arg = rest.shift()) {
      const [name = "", value] = arg.split("=", 2);
      if (flags.includes(arg) || pattern?.test(arg)) continue;
      if (value !== undefined && [...values, ...attachedValues].includes(name)) continue;
      if (values.includes(arg)) rest.shift();
      else if (arg.startsWith("-") || !isListing) return false;
    }
    return true;
  };
}

/** Whether these arguments of "git" only read, and the repository can't make it run a program. */
export function isReadOnlyGit(args: readonly Word[], place: Place): boolean {
  const rest = [...args];
  while (rest[0]?.text.startsWith("-")) {
    if (!leadingOptions.includes(rest[0].text)) return false;
    rest.shift();
  }
  const subcommand = rest.shift()?.text ?? "";
  const test = subcommands.get(subcommand);
  const texts = rest.map((arg) => arg.text);
  const pathsFrom = texts.indexOf("--");
  return (
    test !== undefined &&
    !texts.some((arg) => stands(arg, forbiddenOptions) || showsSignature.test(arg)) &&
    // The file names that a wildcard gives could be forbidden options.
    !rest.some((arg) => arg.glob && arg.text.startsWith("-")) &&
    !rest.some((arg, index) =>
      pathsFrom >= 0 && index > pathsFrom ? leavesFolder(arg, place) : valueLeavesFolder(arg, place),
    ) &&
    // "git branch --sort a*" gives the first file's name to "--sort", and makes a branch of the second.
    !(makesNames.has(subcommand) && rest.some((arg) => arg.glob)) &&
    !place.disk.hasRiskyGitConfig(place.cwd) &&
    test(texts)
  );
}
