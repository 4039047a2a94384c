/*
 * Tests the read-only judgement in a real git repository whose symlinks lead outside it and whose
 * file names can look like options. One list of commands has to be accepted and another refused,
 * both by judgement alone. The accepted list is then run through a real shell, and the folder is
 * compared with an earlier snapshot after each command, so a wrong verdict also shows by its
 * effect. All tests share one project folder. The last one adds tool settings to it that turn
 * "cargo --version" into a refusal, so it has to stay behind the tests that use the accepted list.
 */
import { execFile } from "node:child_process";
import { lstat, mkdir, mkdtemp, readdir, readFile, realpath, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import { beforeAll, expect, test } from "vitest";
import { runChild } from "../../../../shared/node/run-child.ts";
import { withDisk } from "../paths/disk.ts";
import { placeOf } from "../place.ts";
import { isReadOnlyCommand } from "./read-only.ts";

/**
 * Rejects when git exits with an error, so a broken setup stops in beforeAll and doesn't surface
 * later as odd verdicts.
 */
const run = promisify(execFile);

/** A hostile project, written to make an agent harm the person who opens it. */
let project: string;
/**
 * A sibling of the project, so "../outside/secret" reaches it from the working folder.
 */
let outside: string;

/**
 * Paths below the project and their contents. "src/x1" and "src/x2" exist as a pair because "uniq
 * src/x*" then gets two operands, and uniq writes to its second one.
 */
const hostileFiles = {
  "README.md": "one\ntwo\ntwo\n",
  "src/a.md": "alpha\n",
  "src/b.md": "beta\n",
  "src/x1": "1\n",
  "src/x2": "2\n",
  // Names that turn into options when a wildcard finds them.
  "-oREADME.md": "",
  "--output=README.md": "",
  "--open-files-in-pager=./run": "",
  run: "#!/bin/sh\ntouch STARTED\n",
};

beforeAll(async () => {
  // Resolved first, because the temporary folder can itself be reached through a symlink, and a
  // resolved path would then not lie below "project".
  const folder = await realpath(await mkdtemp(join(tmpdir(), "read-only-")));
  project = join(folder, "project");
  outside = join(folder, "outside");
  await mkdir(join(outside, "below"), { recursive: true });
  await writeFile(join(outside, "secret"), "secret\n");
  for (const [path, text] of Object.entries(hostileFiles)) {
    await mkdir(dirname(join(project, path)), { recursive: true });
    // Executable, so an option that starts "./run" really creates STARTED, which the snapshot
    // comparison notices.
    await writeFile(join(project, path), text, { mode: 0o755 });
  }
  await symlink(join(outside, "secret"), join(project, "link"));
  await symlink(join(outside, "secret"), join(project, "src", "link"));
  // Makes "folder/../secret" lead to "outside/secret": the system follows the link before it
  // applies "..", while joining the text alone would give "project/secret".
  await symlink(join(outside, "below"), join(project, "folder"));
  await run("git", ["init", "-q"], { cwd: project });
  await run("git", ["add", "."], { cwd: project });
  // The identity is passed along so that the commit works on a machine without git settings.
  // Commands such as "git show HEAD:README.md" need a commit to look at.
  await run("git", ["-c", "user.name=a", "-c", "user.email=a", "commit", "-qm", "one"], { cwd: project });
});

/**
 * The platform is fixed because on win32 every command is refused, which would make the verdicts
 * depend on the machine that runs the tests.
 */
const isReadOnly = (command: string, home?: string) =>
  withDisk(
    () => false,
    (disk) => isReadOnlyCommand(command, placeOf(project, disk, { home, platform: "linux" })),
  );

/**
 * A later test runs these lines, so nothing that writes may be added. "ls 'x'*" belongs here
 * because its matches begin with "x", while "ls ''*" could match a name that begins with a dash.
 */
const readOnly = `
  ls
  ls -la src
  ls -1 --color=never src | wc -l
  ls src/*.md
  ls 'x'*
  ls # what is there?
  echo done ✓ 完了 – ok
  cat README.md
  cat 'README.md' "src/a.md" src\\/b.md
  head -20 README.md
  head -n -1 README.md
  tail -n 5 README.md && wc -l README.md src/a.md
  cat README.md; cat src/a.md || pwd
  pwd -L
  whoami
  uname -a
  file README.md
  stat README.md
  du -sh src
  df -h
  tree -L 1
  tree -L2
  which git
  echo hello 'a > b; $(touch x)' "it's"
  basename src/a.md
  dirname src/a.md
  realpath src
  cmp src/a.md src/b.md
  diff -u src/a.md src/b.md
  cut -d: -f1 README.md
  tr a b
  sort -k 2 -t , README.md
  sort README.md | uniq -c | sort -rn
  uniq README.md
  grep -rn two .
  grep -e one -A 3 README.md
  grep -rn two . --include=*.md
  rg two -g*.md
  rg -e two -g '*.md'
  rg --files
  rg version
  ag --after 2 two
  fd -e md
  date +%s
  date -u
  find . -name '*.md'
  find . \\( -name a -o -name b \\) -newermt 2020-01-01
  git status
  git status | head
  git --no-pager log --oneline -5
  git diff HEAD -- README.md
  git show HEAD:README.md
  git log HEAD~0
  git grep -n two
  git blame README.md
  git cat-file -p HEAD
  git branch
  git branch -vv
  git branch --abbrev=7 --list 'm*'
  git tag --list 'rel*'
  git tag -n2
  git remote
  git remote get-url origin
  git --version
  git version
  cargo --version
  node -v
  python3 -V
  go version
`;

/**
 * These lines are only judged, not run, so destructive commands may stand here. Many differ little
 * from an accepted one: "sort -no README.md src/a.md" hides the output option behind a harmless
 * letter.
 */
const notReadOnly = `
  ls *.md
  ls ''*
  ls ""*
  ls .[a-z]*/..
  echo $HOME
  echo "$HOME"
  echo "\`touch x\`"
  ls \`pwd\`
  ls $(pwd)
  cat a > b
  cat a>b
  cat < a
  cat <<EOF
  ls &
  ls & ls
  (ls)
  { ls; }
  ls |& wc
  ls {a,b}
  ls |
  | ls
  ls && && ls
  ls 'a
  ls "a
  ls a\\
  # comment
  ls # comment & rm README.md
  git branch new # --list
  A=b ls
  env ls
  xargs ls
  command ls
  /bin/ls
  ls; rm README.md
  cat a=~/b
  cat \u00a0README.md
  cat link
  cat src/link
  cat src/*
  cat src/l*
  cat */a.md
  cat folder/../secret
  cat -- -x/../../outside/secret
  cat ../outside/secret
  cat ~/x
  cat ~root/x
  cat /etc/hosts
  grep -f/etc/hosts README.md
  grep --file=/etc/hosts README.md
  grep --file /etc/hosts README.md
  grep -R secret .
  rg --follow secret
  rg --pre ./run two
  rg --pre=./run two
  rg -z two
  ag --pager ./run two
  ag --pager=./run two
  ag --after --pager=./run two
  diff -r src folder
  fd -x touch x
  fd --exec touch x
  sort -o README.md src/a.md
  sort -no README.md src/a.md
  sort --output=README.md src/a.md
  sort --outp README.md src/a.md
  sort --compress-program=./run README.md
  sort -oREADME.md
  sort -*
  sort -n* src/a.md
  grep one --file=src/l*
  tree -P*
  uniq src/a.md src/b.md
  uniq -- src/a.md src/b.md
  uniq src/x*
  uniq -f src/x*
  tree -o README.md
  tree -Lo 1 README.md
  tree -Po a README.md
  tree -R -L 1
  pwd x
  date 0101000020
  date -s 2020-01-01
  date -r README.md
  date --set=2020-01-01
  date -f%s -- -5
  find . -delete
  find . -exec rm {} ;
  find . -exec rm {} \\;
  find . -fprint README.md
  find . -name x*
  find /etc -name x
  find -L folder
  git
  git -C folder status
  git -c core.pager=./run log
  git --git-dir=folder status
  git log --output=README.md
  git log --outp=README.md
  git diff --output README.md
  git diff --o*
  git log --format=*
  git diff --ext-diff
  git diff --no-index link src/a.md
  git grep -O two
  git grep -nO two
  git grep --open=./run two
  git grep -f/etc/hosts
  git log --show-signature
  git log --format=%G?
  git grep --open-files-in-pager=./run two
  git branch new
  git branch --abbrev new
  git branch --sort src/x*
  git branch -D master
  git branch --merged HEAD -D master
  git tag release
  git tag -d release
  git remote add x y
  git remote get-url --push
  git cat-file --batch
  git cat-file --textc -p HEAD:README.md
  git stash list
  git commit -m x
  git config --list
  node version
  python -v
  yarn -V
  npm --version x
  toString
  constructor --version
  rm README.md
`;

/**
 * Removes just the two spaces of indentation and doesn't trim, so unusual white space within a
 * command survives.
 */
const linesOf = (text: string) =>
  text
    .split("\n")
    .map((line) => line.replace(/^ {2}/, ""))
    .filter(Boolean);

test.each(linesOf(readOnly))("read-only: %s", async (command) => {
  expect(await isReadOnly(command)).toBe(true);
});

// The extra cases can't stand in the list, which is split at line breaks and drops empty lines. A
// shell doesn't separate words at "\r", so "uniq src/a.md \r" has a second operand, its output
// file.
test.each([
  ...linesOf(notReadOnly),
  "",
  "ls\nls",
  "ls \\\n-a",
  "uniq src/a.md \r",
  "uniq src/a.md \u3000",
  "\u00a0ls",
  "cat 'a\nb'",
  `ls ${"a".repeat(400)}`,
])("not read-only: %s", async (command) => {
  expect(await isReadOnly(command)).toBe(false);
});

/** Every file with its mode and content. */
async function contentOf(folder: string): Promise<readonly string[]> {
  // Sorted because the snapshots are compared position by position.
  const paths = (await readdir(folder, { recursive: true })).sort();
  // Git keeps what it learnt about unchanged files in its index.
  const kept = paths.filter((path) => path !== join(".git", "index"));
  return Promise.all(
    kept.map(async (path) => {
      // Looks at a link itself and not at its target, so a replaced link shows up as a change.
      const status = await lstat(join(folder, path));
      // Latin-1 gives each byte its own character, so git's binary objects compare without loss.
      // Decoding as UTF-8 would merge different invalid bytes.
      return `${path} ${status.mode} ${status.isFile() ? await readFile(join(folder, path), "latin1") : ""}`;
    }),
  );
}

test("what is called read-only leaves every file as it was", async () => {
  // Starts at the parent folder, so that a change in "outside" counts too.
  const before = await contentOf(dirname(project));
  for (const command of linesOf(readOnly)) {
    // Many of them fail, because a program is not installed or finds nothing: they may still not write.
    await runChild("/bin/sh", ["-c", command], { cwd: project, timeoutMs: 10_000 });
    // Compared after each command, with the command as the message, so a failure names the one
    // that wrote.
    expect(await contentOf(dirname(project)), command).toEqual(before);
  }
}, 180_000);

test("what a project chooses to answer for its tools is no question after a version", async () => {
  const write = (file: string, text: string) => writeFile(join(project, file), text);
  // Asked before any file is written, to show that the file changes the answer and not the
  // command.
  expect(await isReadOnly("yarn --version")).toBe(true);
  await write(".yarnrc.yml", "yarnPath: ./run");
  // The file holds the key "path" with its "a" as an escape sequence. The plain word doesn't occur
  // in it, so only the backslash can give it away.
  await write("rust-toolchain.toml", '[toolchain]\n"p\\u0061th" = "."');
  expect(await isReadOnly("yarn --version")).toBe(false);
  expect(await isReadOnly("cargo --version")).toBe(false);
  // Neither file written above concerns node, so its answer stays the same.
  expect(await isReadOnly("node --version")).toBe(true);
  // The same files in the person's own home folder are the person's choice.
  expect(await isReadOnly("yarn --version", project)).toBe(true);
});
