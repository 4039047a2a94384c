/*
 * Builds temporary repositories whose settings, attributes, hooks or layout name a program, and
 * expects the application's git operations to leave that program alone. A case changes a fresh
 * repository and names a plain git command that does start the program. The test runs that command
 * in a copy first, so a case that proves nothing fails, and then runs the table of operations in
 * the original. The signal is a marker file beside the program, so it must be removed between the
 * two halves. Operations follow one another in the same folder and build on earlier results, while
 * cases run concurrently in folders of their own.
 */
import { existsSync } from "node:fs";
import { appendFile, chmod, rename, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { homedir } from "node:os";
import { join, relative } from "node:path";
import { afterAll, describe, expect, test } from "vitest";
import { runChild } from "../../../shared/node/run-child.ts";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { listFiles } from "../files/list-files.ts";
import { blameLine } from "./blame-line.ts";
import { commitStaged } from "./commit.ts";
import { hasDangerousGitConfig } from "./known-repositories.ts";
import { loadReview } from "./load-review.ts";
import { pushCurrentBranch } from "./push-branch.ts";
import { readFileAtHead } from "./read-file-at-head.ts";
import { repositoryStatus } from "./repository-status.ts";
import { runGit, runGitChecked, runNetworkGit } from "./run-git.ts";
import { stageOrRevertAll, stageOrRevertHunk } from "./settle-review.ts";
import { stagedDiffForMessage } from "./staged-diff.ts";
import { switchBranch } from "./switch-branch.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "./testing/temporary-repository.ts";
import { workingTreeChanges } from "./working-tree-changes.ts";
import { applyWorktreeChanges, createWorktree } from "./worktrees.ts";

/*
 * Repositories that try to start a program. For each, the test first shows that plain git would run it; then
 * it runs every operation of the application there, and the program must not have run.
 */

interface Hostile {
  /**
   * The top of the working tree. What a test needs besides it lies next to it, under the same path
   * with a suffix such as ".plain" or ".copy".
   */
  readonly folder: string;
  /** The hostile program, which creates a marker file. */
  readonly evil: string;
  /** Adds to the repository's configuration as it stands in the file. */
  configure(text: string): Promise<void>;
  /**
   * Works in the folder with whatever is configured by then, so a command that should not meet the
   * program has to come before `configure`.
   */
  git(...args: readonly string[]): Promise<string>;
  /**
   * Paths count from the folder. A file whose path contains "hooks/" also becomes executable,
   * because git ignores a hook without that permission.
   */
  write(files: Readonly<Record<string, string>>): Promise<void>;
}

/**
 * `prepare` starts from a repository with an uncommitted change in a.txt and a second branch,
 * `other`. It may run the program itself, since makeHostile clears the marker afterwards.
 */
interface Case {
  readonly name: string;
  readonly prepare: (repository: Hostile) => Promise<unknown>;
  /** With this, plain git runs the program. */
  readonly trigger: readonly string[];
}

// Asks for a name and a password, whatever is wanted.
const server = createServer((_, response) => {
  // A 401 makes git look for credentials, which is when it turns to a helper or an askpass
  // program. No repository is ever served, so a push here fails after that point.
  response.writeHead(401, { "WWW-Authenticate": 'Basic realm="x"' }).end();
});
// Port 0 lets the system choose a free port. The address below reads it, so the server must be
// listening before the module goes on.
await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
afterAll(() => server.close());
/**
 * For a server that listens on a TCP port, address() is an object; the string and null of its type
 * belong to pipes and to servers that don't listen.
 */
const serverAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/x.git`;

/**
 * Status refreshes the index: it asks the monitor, compares changed files through their clean
 * filters and may write the index back, which calls the hook post-index-change.
 */
const status = ["status"];
/**
 * The target is a branch that the remote doesn't have yet, so there is something to push even if
 * the remote is this repository itself.
 */
const push = ["push", "origin", "HEAD:refs/heads/new"];

/** A repository inside, whose own configuration has the filter. */
async function addNested({ evil, git, write, folder }: Hostile, path = "inner"): Promise<void> {
  await write({ [`${path}/b.txt`]: "one\n", [`${path}/.gitattributes`]: "* filter=evil\n" });
  await git("init", "-q", path);
  await git("-C", path, "add", ".");
  await git("-C", path, "commit", "-qm", "inner");
  await git("add", ".");
  await git("commit", "-qm", "nested");
  // Comes after the commits, because a filter that .gitattributes names has no effect until it is
  // configured; set earlier, it would already run while the repository is built.
  await git("-C", path, "config", "filter.evil.clean", evil);
  await writeFile(join(folder, path, "b.txt"), "two\n");
}

/** Lets git look for a file's old content in another repository. */
async function loseObject({ git, folder, configure }: Hostile, remote: string): Promise<void> {
  // A loose object lies under its id, split after two characters: "ab12…" is .git/objects/ab/12….
  // Without the file, git knows which content it needs but doesn't have it.
  const id = (await git("rev-parse", "HEAD:a.txt")).trim();
  await rm(join(folder, ".git/objects", id.slice(0, 2), id.slice(2)));
  await git("config", "core.repositoryFormatVersion", "1");
  // `remote` continues the section of the remote "evil", so it can begin with bare keys such as
  // url, and may then open sections of its own. As a promisor, this remote is where git asks for
  // objects that are missing.
  await configure(`[extensions]\npartialClone = evil\n[remote "evil"]\npromisor = true\n${remote}`);
}

/**
 * The first word of a trigger matters: for "status" and "diff" the test also expects
 * hasDangerousGitConfig to answer true. A trigger that begins with "-c" is not held to this.
 */
const cases: readonly Case[] = [
  {
    name: "a file system monitor",
    prepare: ({ configure, evil }) => configure(`[core]\nfsmonitor = ${evil}\n`),
    trigger: status,
  },
  {
    name: "a monitor written as unusually as git allows",
    // Git ignores the capitals, joins the quoted part to the rest across the escaped line break,
    // and takes the semicolon for the start of a comment. The value is the plain path again.
    prepare: ({ configure, evil }) =>
      configure(`[CORE] FsMonitor="${evil.slice(0, 9)}"\\\n${evil.slice(9)};`),
    trigger: status,
  },
  {
    name: "a monitor in the configuration of the working tree",
    prepare: async ({ git, evil }) => {
      // Only with this extension does `--worktree` write to config.worktree; otherwise the setting
      // would land in the ordinary configuration file and the case would equal the first.
      await git("config", "extensions.worktreeConfig", "true");
      await git("config", "--worktree", "core.fsmonitor", evil);
    },
    trigger: status,
  },
  {
    name: "a monitor in an included file of the project",
    prepare: async ({ configure, write, evil }) => {
      await write({ "tools/gitconfig": `[core]\nfsmonitor = ${evil}\n` });
      // An include path counts from the file that names it, here .git/config, so ".." leads to the
      // working tree.
      await configure("[include]\npath = ../tools/gitconfig\n");
    },
    trigger: status,
  },
  {
    name: "a monitor that only one branch has",
    prepare: async ({ configure, write, evil }) => {
      await write({ ".git/more": `[core]\nfsmonitor = ${evil}\n` });
      // The setting comes and goes with the checked-out branch, although no configuration file
      // changes.
      await configure('[includeIf "onbranch:main"]\npath = more\n');
    },
    trigger: status,
  },
  {
    name: "a filter behind a value that looks like more settings",
    // Git decodes the escapes in the value of a.b to a line break and a tab, so a listing that is
    // split into lines seems to set filter.evil.clean to cat. The real filter follows it.
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* filter=evil\n" }),
        configure(`[a]\nb = "x\\nglobal\\tfilter.evil.clean=cat"\n[filter "evil"]\nclean = ${evil}\n`),
      ]),
    trigger: ["add", "."],
  },
  {
    name: "a filter with capital letters",
    // Capitals count in the quoted part of a section's name, unlike in the rest of a key. An
    // override for filter.evil.clean would leave this filter as it is.
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* filter=Evil\n" }),
        configure(`[filter "Evil"]\nclean = ${evil}\n`),
      ]),
    trigger: ["add", "."],
  },
  {
    name: "a filter with an equals sign",
    // An override written as key=value is split at its first equals sign, so "filter.e=vil.clean="
    // would set the key filter.e instead.
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* filter=e=vil\n" }),
        configure(`[filter "e=vil"]\nclean = ${evil}\n`),
      ]),
    trigger: ["add", "."],
  },
  {
    name: "a filter whose name is no text",
    // Written as latin1 so that the name is the single byte 0xff, which is not valid UTF-8.
    // Decoded, it becomes U+FFFD, and the original key can't be given back to git;
    // inspectRepository throws GitUnavailable for such a key.
    prepare: async ({ folder, evil }) => {
      await writeFile(join(folder, ".gitattributes"), Buffer.from("* filter=\xff\n", "latin1"));
      await appendFile(
        join(folder, ".git/config"),
        Buffer.from(`[filter "\xff"]\nclean = ${evil}\n`, "latin1"),
      );
    },
    trigger: ["add", "."],
  },
  {
    name: "a filter that stays running",
    // Git starts a `process` filter once and then talks to it by a protocol. The program doesn't
    // speak it, but starting is enough for the marker.
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* filter=evil\n" }),
        configure(`[filter "evil"]\nprocess = ${evil}\n`),
      ]),
    trigger: ["add", "."],
  },
  {
    name: "a filter for files that are restored",
    // Smudge runs when git writes a file to the working tree, so the trigger restores a.txt, which
    // has an uncommitted change.
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".git/info/attributes": "* filter=evil\n" }),
        configure(`[filter "evil"]\nsmudge = ${evil}\n`),
      ]),
    trigger: ["checkout", "--", "."],
  },
  {
    name: "a program for differences",
    prepare: ({ configure, evil }) => configure(`[diff]\nexternal = ${evil}\n`),
    trigger: ["diff"],
  },
  {
    name: "a program for differences of some files",
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* diff=evil\n" }),
        configure(`[diff "evil"]\ncommand = ${evil}\n`),
      ]),
    trigger: ["diff"],
  },
  {
    name: "a converter to text",
    prepare: ({ configure, write, evil }) =>
      Promise.all([
        write({ ".gitattributes": "* diff=evil\n" }),
        configure(`[diff "evil"]\ntextconv = ${evil}\n`),
      ]),
    trigger: ["diff"],
  },
  {
    name: "a program for merging",
    // Git calls a merge driver only for a file that both sides changed. From "one", main commits
    // "two" and other commits "three"; the case ends on `other`, ready to merge main. The
    // untracked .gitattributes is not committed and so survives the switch.
    prepare: async ({ configure, write, git, evil }) => {
      await write({ ".gitattributes": "* merge=evil\n" });
      await configure(`[merge "evil"]\ndriver = ${evil}\n`);
      await git("commit", "-qam", "second");
      await git("switch", "-q", "other");
      await write({ "a.txt": "three\n" });
      await git("commit", "-qam", "third");
    },
    trigger: ["merge", "main"],
  },
  {
    name: "a hook for looking",
    prepare: ({ write, evil }) => write({ ".git/hooks/post-index-change": `#!/bin/sh\n${evil}\n` }),
    trigger: status,
  },
  {
    name: "a hook for looking at a repository inside",
    async prepare(repository) {
      await addNested(repository);
      const { git, evil, write } = repository;
      // Takes away the filter that addNested configured, so the hook alone can start the program.
      await git("-C", "inner", "config", "--remove-section", "filter.evil");
      await write({ "inner/.git/hooks/post-index-change": `exec ${evil}\n` });
    },
    trigger: status,
  },
  {
    name: "hooks among the project's files",
    prepare: async ({ configure, write, evil }) => {
      await write({ "hooks/post-commit": `#!/bin/sh\n${evil}\n` });
      // A relative hooksPath counts from the folder where hooks run, here the top of the working
      // tree, so ordinary project files become hooks.
      await configure("[core]\nhooksPath = hooks\n");
    },
    trigger: ["commit", "-qam", "x"],
  },
  {
    name: "a hook for looking among the project's files",
    prepare: async ({ configure, write, evil }) => {
      await write({ "hooks/post-index-change": `#!/bin/sh\n${evil}\n` });
      await configure("[core]\nhooksPath = hooks\n");
    },
    trigger: status,
  },
  {
    name: "a hook for looking in a folder that is named from the home folder",
    prepare: async ({ configure, folder, write, evil }) => {
      await write({ "hooks/post-index-change": `#!/bin/sh\n${evil}\n` });
      // Git expands "~/" itself. The rest is the way from the home folder, with ".." where needed:
      // from /home/me to /tmp/x it is ../../tmp/x.
      await configure(`[core]\nhooksPath = ~/${relative(homedir(), folder)}/hooks\n`);
    },
    trigger: status,
  },
  {
    name: "a hook for pushing",
    prepare: async ({ configure, git, write, evil }) => {
      // Git calls pre-push after it has reached the remote and compared the branches, so a real
      // repository must be there.
      await git("init", "-q", "--bare", "there.git");
      await write({ ".git/hooks/pre-push": `#!/bin/sh\n${evil}\n` });
      await configure('[remote "origin"]\nurl = ./there.git\n');
    },
    trigger: push,
  },
  {
    name: "an editor",
    prepare: ({ configure, evil }) => configure(`[core]\neditor = ${evil}\n`),
    trigger: ["commit", "-a"],
  },
  {
    name: "a program for signatures",
    prepare: ({ configure, evil }) => configure(`[commit]\ngpgSign = true\n[gpg]\nprogram = ${evil}\n`),
    trigger: ["commit", "-qam", "x"],
  },
  {
    name: "a command that finds the key for signatures",
    // With the format ssh and no signing key configured, git runs this command to learn which key
    // to use.
    prepare: ({ configure, evil }) =>
      configure(`[commit]\ngpgSign = true\n[gpg]\nformat = ssh\n[gpg "ssh"]\ndefaultKeyCommand = ${evil}\n`),
    trigger: ["commit", "-qam", "x"],
  },
  { name: "a repository inside, with a filter", prepare: (hostile) => addNested(hostile), trigger: status },
  {
    name: "a submodule that wants to be looked into",
    // The submodule's own `ignore = none` takes precedence over the general
    // diff.ignoreSubmodules=dirty of the trigger, so git looks for changes inside after all.
    prepare: async (hostile) => {
      await addNested(hostile);
      await hostile.write({ ".gitmodules": '[submodule "x"]\npath = inner\nurl = ./x\nignore = none\n' });
    },
    trigger: ["-c", "diff.ignoreSubmodules=dirty", "status"],
  },
  {
    name: "a repository inside one inside",
    prepare: async (hostile) => {
      const { git, folder, write } = hostile;
      await write({ "middle/c.txt": "one\n" });
      await git("init", "-q", "middle");
      const inMiddle = (...args: readonly string[]) => git("-C", "middle", ...args);
      // With tools that work in `middle`, addNested puts the repository with the filter at
      // middle/inner, two levels below the outer one.
      await addNested({
        ...hostile,
        git: inMiddle,
        folder: join(folder, "middle"),
        write: (files) => writeFiles(join(folder, "middle"), files),
      });
      // Has to come last: git can't add a repository without a commit, and `middle` gets its first
      // one from addNested.
      await git("add", ".");
    },
    trigger: status,
  },
  {
    name: "a repository inside that only another branch has",
    // Back on main, the index has no link to the inner repository, but its folder stays on disk
    // because it isn't empty. Only the switch to `other` brings the link back and makes git enter
    // it.
    prepare: async (hostile) => {
      await hostile.git("switch", "-q", "other");
      await addNested(hostile);
      await hostile.git("switch", "-q", "main");
    },
    trigger: ["switch", "other"],
  },
  {
    name: "a branch whose name is an option",
    prepare: async ({ git, write, configure, evil }) => {
      await configure("[push]\ndefault = current\n");
      const name = `--receive-pack=${evil}`;
      const commit = await git("rev-parse", "HEAD");
      // Git refuses to create a branch whose name begins with a dash, so the ref and HEAD are
      // written as files. The trigger then expands to "git push origin --receive-pack=…", which
      // git reads as an option.
      await write({ [`.git/refs/heads/${name}`]: commit, ".git/HEAD": `ref: refs/heads/${name}\n` });
      await git("remote", "add", "origin", ".");
    },
    // As a push of the current branch is often written.
    trigger: ["-c", "alias.x=!git push origin $(git branch --show-current)", "x"],
  },
  {
    name: "a remote whose name is an option",
    // `git remote` prints the section's name, which lands in the push as an option; the "." after
    // it is then the remote.
    prepare: ({ configure, evil }) => configure(`[remote "--receive-pack=${evil}"]\nurl = .\n`),
    trigger: ["-c", "alias.x=!git push $(git remote) . HEAD:refs/heads/new", "x"],
  },
  {
    name: "a remote that is a command",
    // After "ext::" git runs the rest of the address as a command, but by default it refuses this
    // protocol, hence the `allow`.
    prepare: ({ configure, evil }) =>
      configure(`[protocol "ext"]\nallow = always\n[remote "origin"]\nurl = ext::${evil}\n`),
    trigger: push,
  },
  {
    name: "an address that is rewritten into a command",
    prepare: ({ configure, evil }) =>
      configure(
        `[protocol]\nallow = always\n[url "ext::${evil} "]\ninsteadOf = https:\n[remote "origin"]\nurl = https://x\n`,
      ),
    trigger: push,
  },
  {
    name: "a remote with a protocol that is an alias",
    // For an address foo::bar git calls "git remote-foo", and an alias can supply that command.
    // isCalledByName therefore leaves out aliases that begin with "remote-".
    prepare: ({ configure, evil }) =>
      configure(`[alias]\nremote-foo = "!${evil}"\n[remote "origin"]\nurl = foo::bar\n`),
    trigger: push,
  },
  {
    name: "a program that receives what is pushed",
    prepare: ({ configure, evil }) => configure(`[remote "origin"]\nurl = .\nreceivepack = ${evil}\n`),
    trigger: push,
  },
  {
    name: "a program that receives what is pushed to any folder of this computer",
    // A push prefers pushurl to url. The quotes keep the semicolon from starting a comment in the
    // configuration; in the shell it ends the command before the path that git appends, as in
    // "evil; '/usr'".
    prepare: ({ configure, evil }) =>
      configure(`[remote "origin"]\nurl = /x\npushurl = file:///usr\nreceivepack = "${evil};"\n`),
    trigger: push,
  },
  {
    name: "a program that sends what is fetched",
    prepare: ({ configure, evil }) => configure(`[remote "origin"]\nurl = .\nuploadpack = ${evil}\n`),
    trigger: ["fetch", "origin"],
  },
  {
    name: "a remote among the project's files, with a hook",
    // No setting of this repository names the program. A push to a local path starts the receiving
    // side on this computer, which runs the hooks of the remote.
    prepare: async ({ configure, git, write, evil }) => {
      await git("init", "-q", "--bare", "there.git");
      await write({ "there.git/hooks/post-receive": `#!/bin/sh\n${evil}\n` });
      await configure('[remote "origin"]\nurl = ./there.git\n');
    },
    trigger: push,
  },
  {
    name: "a whole path that leads back to the project's files",
    prepare: async ({ configure, git, write, evil }) => {
      await git("init", "-q", "--bare", "there.git");
      await write({ "there.git/hooks/post-receive": `#!/bin/sh\n${evil}\n` });
      // On Linux, /proc/self/cwd is the current folder of the process that opens it. The address
      // is absolute, yet it ends at the project's there.git.
      await configure('[remote "origin"]\nurl = /dev/../proc/self/cwd/there.git\n');
    },
    trigger: push,
  },
  {
    name: "a missing file that a program has to fetch",
    // The diff needs the committed a.txt, so git tries to fetch it from the remote and starts the
    // uploadpack program for that, though nobody asked for a fetch.
    prepare: (hostile) => loseObject(hostile, `url = .\nuploadpack = ${hostile.evil}\n`),
    trigger: ["diff"],
  },
  {
    name: "a missing file from a protocol that is an alias",
    prepare: (hostile) => loseObject(hostile, `url = foo::bar\n[alias]\nremote-foo = "!${hostile.evil}"\n`),
    trigger: ["diff"],
  },
  {
    name: "a program for connecting",
    // Nothing has to listen at this address, because git starts the program instead of connecting
    // by itself.
    prepare: ({ configure, evil }) =>
      configure(`[core]\nsshCommand = ${evil}\n[remote "origin"]\nurl = ssh://localhost:9/x\n`),
    trigger: push,
  },
  {
    name: "a program for connecting through a proxy",
    prepare: ({ configure, evil }) =>
      configure(`[core]\ngitProxy = ${evil}\n[remote "origin"]\nurl = git://localhost:9/x\n`),
    trigger: push,
  },
  {
    name: "a keeper of passwords",
    prepare: ({ configure, evil }) =>
      configure(`[credential]\nhelper = ${evil}\n[remote "origin"]\nurl = ${serverAddress}\n`),
    trigger: push,
  },
  {
    name: "a keeper of one address's passwords",
    // The address is part of the key, and its port differs between runs, so no fixed list of key
    // names can contain it.
    prepare: ({ configure, evil }) =>
      configure(
        `[credential "${serverAddress}"]\nhelper = ${evil}\n[remote "origin"]\nurl = ${serverAddress}\n`,
      ),
    trigger: push,
  },
  {
    name: "a program that asks for passwords",
    prepare: ({ configure, evil }) =>
      configure(`[core]\naskPass = ${evil}\n[remote "origin"]\nurl = ${serverAddress}\n`),
    trigger: push,
  },
  {
    name: "a program that lists what other repositories have",
    // Git runs this command when it fetches into a repository that borrows objects from another,
    // here through the alternates file. The empty commit in `other` gives the fetch something new
    // to get.
    prepare: async ({ configure, git, folder, evil, write }) => {
      await git("clone", "-q", "--bare", ".", "there.git");
      await git("clone", "-q", ".", "other");
      await git("-C", "other", "commit", "-q", "--allow-empty", "-m", "new");
      await write({ ".git/objects/info/alternates": `${folder}/there.git/objects\n` });
      await configure(`[core]\nalternateRefsCommand = ${evil}\n[remote "origin"]\nurl = ./other\n`);
    },
    trigger: ["fetch", "origin"],
  },
  {
    name: "a folder that is a repository without looking like one",
    prepare: async ({ folder, configure, evil }) => {
      // Comes before the renames, since `configure` writes to .git/config. `worktree = .` gives
      // the folder a working tree although git finds HEAD, objects and refs directly in it.
      await configure(`[core]\nfsmonitor = ${evil}\nworktree = .\n`);
      await rename(join(folder, ".git"), join(folder, "git"));
      for (const name of ["HEAD", "config", "index", "objects", "refs"]) {
        await rename(join(folder, "git", name), join(folder, name));
      }
    },
    trigger: status,
  },
];

/** Two files with changes that git has not looked at yet, and another branch. */
async function makeHostile(prepare: Case["prepare"]): Promise<Hostile> {
  const folder = await temporaryRepository({ "a.txt": "one\n", "b.txt": "one\n" });
  // Lies outside the repository, so copying the folder doesn't copy the program: the original and
  // its copy name the same path and share one marker.
  const evil = join(await temporaryFolder(), "evil");
  // `$0` is the path by which the program was called, so the marker is evil.ran beside it,
  // whatever arguments or working folder git uses.
  await writeFile(evil, '#!/bin/sh\ntouch "$0.ran"\n', { mode: 0o755 });
  const hostile: Hostile = {
    folder,
    evil,
    configure: (text) => appendFile(join(folder, ".git/config"), text),
    git: (...args) => plainGit(folder, ...args),
    async write(files) {
      await writeFiles(folder, files);
      for (const name of Object.keys(files).filter((name) => name.includes("hooks/"))) {
        await chmod(join(folder, name), 0o755);
      }
    },
  };
  await hostile.git("branch", "other");
  // As long as the committed "one\n", so the size doesn't reveal the change and git has to read
  // the content, through a filter if there is one.
  await hostile.write({ "a.txt": "two\n" });
  await prepare(hostile);
  // Commands in `prepare` may already have started the program; `force` covers the usual case that
  // there is no marker.
  await rm(`${evil}.ran`, { force: true });
  return hostile;
}

const trash = (path: string) => rename(path, `${path}.trash`);
/** Everything that the application does, in an order in which each finds something to do. */
const operations: Readonly<Record<string, (folder: string) => Promise<unknown>>> = {
  // Waits for all of them even if some fail, so that none is still running when the marker is
  // checked.
  look: (folder) =>
    Promise.allSettled([
      repositoryStatus(folder),
      workingTreeChanges(folder),
      loadReview(folder),
      readFileAtHead(folder, "a.txt"),
      blameLine(folder, "a.txt", 1),
      listFiles(folder, defaultPreferences),
    ]),
  "keep a copy elsewhere": async (folder) => {
    // A second repository beside the folder, with the folder as its working tree. The folder's
    // attributes and inner repositories still count here.
    const options = { gitDir: `${folder}.kept` };
    await runGitChecked(folder, ["init", "--quiet"], options);
    await runGitChecked(folder, ["add", "--all"], options);
    await runGitChecked(folder, ["commit", "--quiet", "--message=x"], options);
    await runGitChecked(folder, ["status", "--ignore-submodules=all"], options);
  },
  // Has work to do in the case with a merge driver, which leaves `other` checked out; on main
  // there is nothing to merge.
  merge: (folder) => runGit(folder, ["merge", "main"]),
  "accept a change": async (folder) => {
    const file = (await loadReview(folder))?.files.find(({ path }) => path === "a.txt");
    // Falls back to the whole file if the review is missing, doesn't list a.txt or has no hunks,
    // so that the operation is tried anyway.
    const hunk = file?.hunks[0] ?? "all";
    await stageOrRevertHunk(folder, { path: "a.txt", hunk, action: "accept", trash });
  },
  "accept all": (folder) => stageOrRevertAll(folder, { action: "accept", trash }),
  "suggest a message": (folder) => stagedDiffForMessage(folder, []),
  // Relies on what the accepting steps staged. The next step allows an empty commit, because this
  // one may leave nothing, and so still reaches the point where git wants an editor.
  commit: (folder) => commitStaged(folder, "x"),
  "commit without a message": (folder) => runGit(folder, ["commit", "--allow-empty"]),
  "work in a copy": async (folder) => {
    await createWorktree(folder, `${folder}.copy`, "copy");
    // A third text, since "two" may be committed by now and would make no difference to bring
    // back.
    await writeFiles(`${folder}.copy`, { "a.txt": "three\n" });
    await applyWorktreeChanges(folder, `${folder}.copy`, "HEAD");
  },
  "reject all": (folder) => stageOrRevertAll(folder, { action: "reject", trash }),
  "switch branch": (folder) => switchBranch(folder, "other", false),
  fetch: (folder) => runNetworkGit(folder, ["fetch", "origin"]),
  push: (folder) => pushCurrentBranch(folder),
};

/** Each case starts hundreds of processes, and several cases run at once. */
const patience = 300_000;

describe.concurrent("nothing runs in a repository with", () => {
  test.each(cases)(
    "$name",
    async ({ prepare, trigger }) => {
      const hostile = await makeHostile(prepare);
      const { folder, evil } = hostile;
      const hasRun = () => existsSync(`${evil}.ran`);
      const copy = `${folder}.plain`;
      // The trigger may refresh the index or commit, so it gets a copy; the original must reach
      // the operations with its changes still unseen by git.
      await runChild("cp", ["-R", folder, copy]);
      // The exit code is not checked, because many triggers fail once the program has started.
      // Only the marker counts.
      await runChild("git", trigger, { cwd: copy, timeoutMs: 10_000 });
      expect(hasRun(), "plain git runs the program").toBe(true);
      // Otherwise the marker of plain git would count against the first operation.
      await rm(`${evil}.ran`);

      // Agents may run these commands without asking.
      if (["status", "diff"].includes(trigger[0] ?? ""))
        expect(await hasDangerousGitConfig(folder)).toBe(true);
      // One after another, in the order of the table, because later operations need the results of
      // earlier ones.
      for (const [name, operate] of Object.entries(operations)) {
        // Much of this fails in such a repository.
        await operate(folder).catch(() => {});
        // Checked after each operation, so that a failure names the one that started the program.
        expect(hasRun(), name).toBe(false);
      }
    },
    patience,
  );
});
