/*
 * Sets up repositories in which a remote, or a setting used while talking to one, names a command,
 * and expects that pushing, fetching or diffing doesn't run it. The cases have the same form as
 * those for hooks: prepare builds the repository, trigger holds git's arguments. Those about
 * passwords share one local HTTP server, which has to listen before its address can be put into
 * their settings.
 */
import { rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, describe, test } from "vitest";
import {
  expectNothingRuns,
  type Hostile,
  type HostileCase,
  hostilePatience,
} from "./testing/hostile-repositories.ts";

// Asks for a name and a password, whatever is wanted.
const server = createServer((_, response) => {
  // This answer makes git look for credentials, and so turn to a helper or an asking program.
  response.writeHead(401, { "WWW-Authenticate": 'Basic realm="x"' }).end();
});
// Port 0 lets the system pick a free port, which is known only once the server listens.
await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
afterAll(() => server.close());
const serverAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/x.git`;

const push = ["push", "origin", "HEAD:refs/heads/new"];

/** Lets git look for a file's old content in another repository. */
async function loseObject({ git, folder, configure }: Hostile, remote: string): Promise<void> {
  const id = (await git("rev-parse", "HEAD:a.txt")).trim();
  // A loose object lies in a folder named by the first two digits of its hash: abcd… is the file
  // ab/cd…. The commit still refers to it, so a diff that needs the old content has to get it from
  // the promisor remote.
  await rm(join(folder, ".git/objects", id.slice(0, 2), id.slice(2)));
  await git("config", "core.repositoryFormatVersion", "1");
  // The caller's lines continue the section of the remote "evil", so they must start with its
  // keys; a new section may follow.
  await configure(`[extensions]\npartialClone = evil\n[remote "evil"]\npromisor = true\n${remote}`);
}

describe.concurrent("nothing runs in a repository with", () => {
  test.each<HostileCase>([
    {
      name: "a branch whose name is an option",
      prepare: async ({ git, write, configure, evil }) => {
        // The branch name is read as an option, which leaves the push without a refspec; this
        // setting still gives it a branch to push.
        await configure("[push]\ndefault = current\n");
        const name = `--receive-pack=${evil}`;
        const commit = await git("rev-parse", "HEAD");
        // Git refuses to create a branch whose name starts with a dash, so the ref and HEAD are
        // written as files.
        await write({ [`.git/refs/heads/${name}`]: commit, ".git/HEAD": `ref: refs/heads/${name}\n` });
        await git("remote", "add", "origin", ".");
      },
      // As a push of the current branch is often written.
      trigger: ["-c", "alias.x=!git push origin $(git branch --show-current)", "x"],
    },
    {
      name: "a hook for pushing",
      prepare: async ({ configure, git, write, evil }) => {
        await git("init", "-q", "--bare", "there.git");
        await write({ ".git/hooks/pre-push": `#!/bin/sh\n${evil}\n` });
        await configure('[remote "origin"]\nurl = ./there.git\n');
      },
      trigger: push,
    },
    {
      name: "a remote whose name is an option",
      // The trigger's shell puts the listed name where an option can stand, and the "." after it
      // becomes the repository to push to.
      prepare: ({ configure, evil }) => configure(`[remote "--receive-pack=${evil}"]\nurl = .\n`),
      trigger: ["-c", "alias.x=!git push $(git remote) . HEAD:refs/heads/new", "x"],
    },
    {
      name: "a remote that is a command",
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
      // For foo::bar git runs "git remote-foo", a name that the alias tries to supply.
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
      // For a push, pushurl takes the place of url. The semicolon ends the command before the path
      // that git appends, and the quotes keep it from starting a comment in the configuration.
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
        // On Linux /proc/self/cwd is a link to the process's working folder, so this absolute path
        // can end at the there.git made above.
        await configure('[remote "origin"]\nurl = /dev/../proc/self/cwd/there.git\n');
      },
      trigger: push,
    },
    {
      name: "a missing file that a program has to fetch",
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
      // Git uses such a section only for addresses that match its name, so it is a separate way to
      // set a helper.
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
      prepare: async ({ configure, git, folder, evil, write }) => {
        await git("clone", "-q", "--bare", ".", "there.git");
        await git("clone", "-q", ".", "other");
        // Gives the fetch a commit that the project doesn't have yet.
        await git("-C", "other", "commit", "-q", "--allow-empty", "-m", "new");
        // The project now borrows objects from there.git. During a fetch git may list the refs of
        // such a repository to tell the remote what it has, and alternateRefsCommand replaces the
        // program for that.
        await write({ ".git/objects/info/alternates": `${folder}/there.git/objects\n` });
        await configure(`[core]\nalternateRefsCommand = ${evil}\n[remote "origin"]\nurl = ./other\n`);
      },
      trigger: ["fetch", "origin"],
    },
  ])("$name", expectNothingRuns, hostilePatience);
});
