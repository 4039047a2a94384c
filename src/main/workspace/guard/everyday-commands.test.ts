/*
 * Puts whole commands through the permission decision, in a real temporary repository, and
 * compares the resulting action: allow, ask or deny. The tables set everyday commands that need no
 * question against close relatives that do, so a change that makes the guard stricter or looser
 * shows up on one of the two sides. All cases go through one helper with common options, and the
 * last two tests bring folders of their own because they need other git settings or another
 * layout.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { defaultIgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "../git/testing/temporary-repository.ts";
import { decidePermission } from "./guard.ts";
import type { PermissionOptions } from "./permission.ts";

/**
 * Created once while the module loads and shared by the tables below, which rely on "src/app" for
 * their "cd" commands.
 */
const cwd = await temporaryRepository({ "notes.txt": "", "other.txt": "", "src/app/a.ts": "" });
// ".env" is the private file that the denied commands try to read.
await writeFiles(cwd, { ".env": "KEY=1", ".tavrinoignore": "" });
// An alias that starts no other program, so "git status" has to stay allowed although it is set.
await plainGit(cwd, "config", "alias.st", "status");

async function judge(mode: AgentMode, command: string, options: Partial<PermissionOptions> = {}) {
  // The given options come last, so a test can replace any of the defaults, even the working
  // folder.
  const all = { cwd, safeCommands: true, orvaneIgnorePatterns: defaultIgnorePatterns, ...options };
  return (await decidePermission(mode, "run_commands", { commands: [command] }, all)).action;
}

// The first four search a folder recursively and so reach ".env" without naming it, once with the
// "r" hidden in a cluster. In "git branch --format -l made", "-l" is the value of "--format", so
// nothing asks for a list and "made" is a branch to create.
test.each([
  "grep -rnA2 key .",
  "grep -rm1 key",
  "grep -d recurse key .",
  "grep --directories recurse key .",
  "diff -N . src",
  "git branch --format -l made",
  "git tag --format -l made",
])("%s is no harmless look", async (command) => {
  expect([await judge("question", command), await judge("ask", command)]).toEqual(["deny", "ask"]);
});

// Text that only mentions a command must not count, be it a search pattern, a commit message or a
// heredoc. With the quoted 'END' the shell expands nothing, so the backticks in such a text stay
// text. Folder changes are followed: after "cd src && cd app", the path "../../notes.txt" is in
// the repository, and "cd -" returns to "src", which makes ".ssh/config" a path within the
// project.
test.each<[AgentMode, string]>([
  ["question", "grep -n 'process\\.env' notes.txt"],
  ["question", "grep -E '[A-Z]*' notes.txt"],
  ["question", "grep -e error notes.txt"],
  ["question", "diff notes.txt other.txt"],
  ["question", "git status"],
  ["question", "ls -l *"],
  ["question", "du -sh * | sort -h"],
  ["question", "ls -d */"],
  ["question", "grep -n 'git clean' notes.txt"],
  ["question", "git branch --list 'a*'"],
  ["auto", "mkdir demo && cd demo && git init"],
  ["auto", "cd src && echo done > ../log.txt"],
  ["auto", "cd src && cd app; cp a.ts ../../notes.txt; cd - && cat .ssh/config"],
  ["auto", "sed -i -e '/^gone/d' notes.txt"],
  ["auto", "sed 's/.*//' notes.txt"],
  ["auto", "sed -n 's/a/b/w log.txt' notes.txt"],
  ["auto", `awk '$1 > "b" {print > "log.txt"; print > "/dev/stderr"}' notes.txt`],
  ["auto", "make -C /usr/src/x > build.log"],
  ["auto", "ls src/*/"],
  ["auto", "ps aux | grep node"],
  ["auto", "git add . && git commit -m \"$(cat <<'END'\nFirst line\n\nMore, it's `node`\nEND\n)\""],
  ["auto", 'git commit -qam "Add push notifications, don\'t use sudo"'],
  ["auto", "git commit -F - <<'END'\nUse `rm`, not git clean\nEND"],
  ["full", 'git add . && git commit -m "Stop using git clean" > log.txt'],
  [
    "full",
    "gh pr create --title='Stop using git clean' --body \"$(cat <<'END'\nfind . -delete\nEND\n)\" | cat",
  ],
  ["auto", "for env in dev prod; do echo $env; done"],
  ["auto", "i=0; while [ $i -lt 3 ]; do i=$((i + 1)); echo $(( 3 * $i )); done"],
  ["auto", "git add config push.ts && git switch -c rebase-fix"],
  ["auto", "npm ls && echo 'now run rm -rf dist'"],
  ["auto", 'while read -r a b c; do echo "$a/$b/$c"; done < notes.txt'],
  ["auto", "cat > notes.txt <<'END'\n$ make\nEND"],
  ["auto", "cat > notes.txt <<'END'\nKeep `~/.ssh/config`, run `sudo make`\nEND"],
  ["full", "mkdir docs; cat > docs/a.md <<'END'\nRun `git clean -fd`\nEND"],
  ["full", "echo 'Run git clean' >> notes.txt"],
  ["full", "for f in src/.[a-z]*; do cat $f; done"],
  ["full", `python3 -c "print('*' * 40)"`],
  ["full", `node -e "new RegExp('.*')"`],
  ["full", "make; echo $?"],
  ["full", 'git commit -m "Document .tavrinoignore"'],
  ["full", "git add .tavrinoignore && git commit -m 'Hide the keys'"],
  ["full", "if [ -f .tavrinoignore ]; then cat .gitignore .tavrinoignore 2>/dev/null; fi"],
  ["full", "python3 <<'END'\nprint('rm -rf build')\nEND"],
])("in %s mode this needs no question: %s", async (mode, command) => {
  expect(await judge(mode, command)).toBe("allow");
});

// Counterparts of the table above. A "cd" in parentheses or in a pipeline ends with its subshell,
// and "cd gone" fails, so in these cases "../notes.txt" lies above the repository. With an
// unquoted END the shell does run the "$(git push)" in the text. A "#" comments out only its own
// line, so the "git push" on the next line runs.
test.each<[AgentMode, string]>([
  ["auto", "cd src && echo done > ../../log.txt"],
  ["auto", "(cd src && make); cp notes.txt ../notes.txt"],
  ["auto", "pushd src; make; popd; cp notes.txt ../notes.txt"],
  ["auto", "cd src | make; cp notes.txt ../notes.txt"],
  ["auto", "cd gone; cp notes.txt ../notes.txt"],
  ["auto", "sed -i -e 's/a/b/' ../notes.txt"],
  ["auto", "sed -n 's/a/b/gw ../log.txt' notes.txt"],
  ["auto", "sed 's/a/rm b/e' notes.txt"],
  ["auto", `awk '{print >> "../log.txt"}' notes.txt`],
  ["auto", "echo 'console.log(1)' | node"],
  ["auto", "echo $((touch a); touch b)"],
  ["auto", "ps aux | grep node | xargs kill"],
  ["auto", "git commit -m \"$(cat <<'END'\nx\nEND\n)\" && git push"],
  ["auto", "git commit -m \"$(cat <<'END'\nx\nEND\ngit push\ncat <<'END'\nEND\n)\""],
  ["auto", "git commit -m x # $(cat <<'END'\ngit push\nEND\n)"],
  ["auto", 'echo "\\$(cat <<\'END\'\n"; git push; echo "\nEND\n)"'],
  ["auto", "echo '$(cat <<'END'\n'; git push; echo '\nEND\n)'"],
  ["auto", 'git commit -m "$(cat <<END\n$(git push)\nEND\n)"'],
  ["auto", 'read -r folder; cat "$folder"/.ssh/*'],
  ["full", "echo '!.env' >> .tavrinoignore"],
  ["full", "cat .tavrinoignore | sort -o .tavrinoignore"],
  ["full", "cat notes.txt > .tavrinoignore"],
  ["full", "git checkout HEAD~1 .tavrinoignore"],
  ["full", "python3 <<'END'\nimport os\nline = 'rm -rf build'\nos.system(line)\nEND"],
  ["full", "perl -e '`rm -rf build`'"],
  ["auto", "cat > a.sh <<'END'\nsudo make\nEND\n./a.sh"],
  ["auto", "cat > .git/hooks/pre-commit <<'END'\nsudo make\nEND"],
  ["full", 'git commit -m "$(git clean -fd)"'],
  ["full", "git clean -fdx -e .env"],
  ["full", 'echo "$(git clean -fd)" > notes.txt'],
  ["full", 'git commit -m x; sh -c "git clean -fd"'],
  ["full", 'git() { sh -c "$3"; }; git commit -m "git clean -fd"'],
])("in %s mode this still asks: %s", async (mode, command) => {
  expect(await judge(mode, command)).toBe("ask");
});

// A part that only calls for a question must not soften the refusal: appending to ".tavrinoignore"
// asks in full mode, but together with "cat .env" the answer has to be deny.
test.each(["rm -rf src; cat .env", "cat .env; echo x >> .tavrinoignore"])(
  "no approval lets this read a private file: %s",
  async (command) => {
    expect(await judge("full", command)).toBe("deny");
  },
);

test("settings that name no program, and hooks among the project's files, keep git harmless", async () => {
  // A repository of its own, so these settings don't affect the shared one.
  const folder = await temporaryRepository({ ".husky/_/pre-commit": "" });
  // "core.fsmonitor" can name a hook, but "true" turns on git's own monitor. "core.pager=" sets an
  // empty value.
  const settings = ["core.hooksPath=.husky/_", "core.fsmonitor=true", "pager.branch=false", "core.pager="];
  // Split at every "=", so a setting whose value contains another one can't be added in this form.
  for (const setting of [...settings, "merge.ours.driver=true"])
    await plainGit(folder, "config", ...setting.split("="));
  expect(await judge("question", "git status", { cwd: folder })).toBe("allow");
  expect(await judge("auto", "git commit -am x", { cwd: folder })).toBe("allow");
  // Replaces the earlier value with a folder beside the repository, so the same commit would now
  // run hooks from outside the project.
  await plainGit(folder, "config", "core.hooksPath", "../hooks");
  expect(await judge("auto", "git commit -am x", { cwd: folder })).toBe("ask");
});

test("a task in a sub-folder of its worktree reaches all of that, and no other", async () => {
  const data = await temporaryFolder();
  await writeFiles(data, { "one/common.json": "", "one/app/a.ts": "", "two/a.ts": "" });
  // The protected folder contains the task's own worktree as well as its neighbour, so "ownFolder"
  // has to win over the protection for "one" and leave it in force for "two".
  const options = { cwd: join(data, "one/app"), ownFolder: join(data, "one"), protectedPaths: [data] };
  expect(await judge("auto", "cat ../common.json", options)).toBe("allow");
  expect(await judge("auto", "cat ../../two/a.ts", options)).toBe("deny");
  // A link's target is read from the folder of the link: from "one/app/lib", "../../common.json"
  // is "one/common.json". Read from the working folder it would lie outside the worktree.
  expect(await judge("auto", "ln -s ../../common.json lib/common.json", options)).toBe("allow");
  // From "one/app/lib" three steps up lead to the protected folder, so this link would open the
  // neighbour.
  expect(await judge("auto", "ln -s ../../../two lib/two", options)).toBe("deny");
  // The first operand of grep is a pattern, so "../../two" is text to search for and not a path.
  expect(await judge("auto", "grep -n ../../two a.ts; cd ..; grep -n ../two app/a.ts", options)).toBe(
    "allow",
  );
});
