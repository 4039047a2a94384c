import { dirname } from "node:path";
import { isInside } from "../../../../shared/node/paths.ts";
import type { Place } from "../place.ts";
import type { Word } from "../shell/read-command.ts";

/**
 * The arguments besides "--version" that only print each program's version. Anything else starts work: `node
 * version` runs a file, `yarn -V` installs.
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
 * Files with which a project makes its tools run a program of its own, even for a version query. A backslash
 * could hide the keyword in an escape sequence.
 */
const delegatingFiles = [
  { file: ".yarnrc", marker: /yarn-path|\\/, programs: ["yarn"] },
  { file: ".yarnrc.yml", marker: /yarnPath|\\/, programs: ["yarn"] },
  { file: ".corepack.env", marker: /\S/, programs: ["npm", "npx", "pnpm", "yarn"] },
  { file: ".npmrc", marker: /registry|\\/, programs: ["pnpm"] },
  { file: "rust-toolchain", marker: /path|\\/, programs: ["cargo", "rustc"] },
  { file: "rust-toolchain.toml", marker: /path|\\/, programs: ["cargo", "rustc"] },
  { file: ".tool-versions", marker: /path:/, programs: [...questions.keys()] },
];

export function isVersionQuery(program: string, args: readonly Word[], place: Place): boolean {
  const [question] = args;
  if (args.length !== 1 || !question || !asksForVersion(program, question.text)) return false;
  const files = delegatingFiles.filter((handOver) => handOver.programs.includes(program));
  // What lies in the person's home folder, or above it, is the person's own.
  const folders = foldersUpFrom(place.cwd).filter((folder) => !isInside(folder, place.home));
  return !folders.some((folder) =>
    files.some(({ file, marker }) => marker.test(place.disk.text(`${folder}/${file}`))),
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
