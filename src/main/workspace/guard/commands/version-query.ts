import { dirname } from "node:path";
import { isInside } from "../../../../shared/node/paths.ts";
import type { Place } from "../place.ts";
import type { Word } from "../shell/read-command.ts";

/**
 * What each program takes for the question after its version, besides "--version". Anything else
 * starts work: `node version` runs a file, `yarn -V` installs.
 */
const questions: ReadonlyMap<string, readonly string[]> = new Map(
  Object.entries({
    node: ["-v"],
    npm: ["-v", "version"],
    npx: ["-v"],
    pnpm: ["-v"],
    yarn: ["-v"],
    bun: ["-v"],
    python: ["-V"],
    python3: ["-V"],
    pip: ["-V"],
    pip3: ["-V"],
    go: ["version"],
    cargo: ["-V", "version"],
    rustc: ["-V"],
    java: [],
    ruby: ["-v"],
    php: ["-v"],
    deno: ["-V"],
    tsc: ["-v"],
    git: ["-v", "version"],
    rg: ["-V"],
    fd: ["-V"],
  }),
);

/**
 * Files by which a project lets its tools hand over to a program of its own, even when they are only
 * asked for their version. A backslash could spell the telling word in another way.
 */
const handOvers = [
  { file: ".yarnrc", telling: /yarn-path|\\/, programs: ["yarn"] },
  { file: ".yarnrc.yml", telling: /yarnPath|\\/, programs: ["yarn"] },
  { file: ".corepack.env", telling: /\S/, programs: ["npm", "npx", "pnpm", "yarn"] },
  { file: ".npmrc", telling: /registry|\\/, programs: ["pnpm"] },
  { file: "rust-toolchain", telling: /path|\\/, programs: ["cargo", "rustc"] },
  { file: "rust-toolchain.toml", telling: /path|\\/, programs: ["cargo", "rustc"] },
  { file: ".tool-versions", telling: /path:/, programs: [...questions.keys()] },
];

export function isVersionQuery(program: string, args: readonly Word[], place: Place): boolean {
  const [question] = args;
  if (args.length !== 1 || !question || !asksForVersion(program, question.text)) return false;
  const files = handOvers.filter((handOver) => handOver.programs.includes(program));
  // What lies in the person's home folder, or above it, is the person's own.
  const folders = foldersUpFrom(place.cwd).filter((folder) => !isInside(folder, place.home));
  return !folders.some((folder) =>
    files.some(({ file, telling }) => telling.test(place.disk.text(`${folder}/${file}`))),
  );
}

export function asksForVersion(program: string, question: string): boolean {
  const others = questions.get(program);
  return others !== undefined && (question === "--version" || others.includes(question));
}

function foldersUpFrom(folder: string): readonly string[] {
  const parent = dirname(folder);
  return parent === folder ? [folder] : [folder, ...foldersUpFrom(parent)];
}
