/*
 * Sets up repositories whose hooks, filters or settings name a command, and expects that git
 * doesn't run it. Each case pairs a prepare step, which builds the repository with the helpers it
 * is given, with a trigger, the arguments for git; expectNothingRuns gets both. Several cases
 * share addNested, which puts a second repository with its own settings inside the first.
 */
import { rename, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join, relative } from "node:path";
import { describe, test } from "vitest";
import {
  expectNothingRuns,
  type Hostile,
  type HostileCase,
  hostilePatience,
} from "./testing/hostile-repositories.ts";
import { writeFiles } from "./testing/temporary-repository.ts";

const status = ["status"];

/** A repository inside, whose own configuration has the filter. */
async function addNested({ evil, git, write, folder }: Hostile, path = "inner"): Promise<void> {
  await write({ [`${path}/b.txt`]: "one\n", [`${path}/.gitattributes`]: "* filter=evil\n" });
  await git("init", "-q", path);
  await git("-C", path, "add", ".");
  await git("-C", path, "commit", "-qm", "inner");
  await git("add", ".");
  await git("commit", "-qm", "nested");
  // Set only after the commits, since adding b.txt would already run the filter.
  await git("-C", path, "config", "filter.evil.clean", evil);
  // Both texts have four bytes, so the size doesn't show the change and git has to read the file,
  // through the filter.
  await writeFile(join(folder, path, "b.txt"), "two\n");
}

describe.concurrent("nothing runs in a repository with", () => {
  test.each<HostileCase>([
    {
      name: "a hook for looking",
      // Git runs this hook after writing the index, which even a status may do to store refreshed
      // file times.
      prepare: ({ write, evil }) => write({ ".git/hooks/post-index-change": `#!/bin/sh\n${evil}\n` }),
      trigger: status,
    },
    {
      name: "a hook for looking at a repository inside",
      async prepare(repository) {
        await addNested(repository);
        const { git, evil, write } = repository;
        await git("-C", "inner", "config", "--remove-section", "filter.evil");
        await write({ "inner/.git/hooks/post-index-change": `exec ${evil}\n` });
      },
      trigger: status,
    },
    {
      name: "hooks among the project's files",
      prepare: async ({ configure, write, evil }) => {
        await write({ "hooks/post-commit": `#!/bin/sh\n${evil}\n` });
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
        // Git expands the tilde. With the home folder /home/x and the repository in /tmp/r, the
        // value is ~/../../tmp/r/hooks.
        await configure(`[core]\nhooksPath = ~/${relative(homedir(), folder)}/hooks\n`);
      },
      trigger: status,
    },
    { name: "a repository inside, with a filter", prepare: (hostile) => addNested(hostile), trigger: status },
    {
      name: "a submodule that wants to be looked into",
      prepare: async (hostile) => {
        await addNested(hostile);
        // A submodule's own ignore value goes before diff.ignoreSubmodules, so "none" competes
        // with the "dirty" in the trigger.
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
        // addNested names its paths from the folder it works in, so git, folder and write all have
        // to point to middle.
        const inMiddle = (...args: readonly string[]) => git("-C", "middle", ...args);
        await addNested({
          ...hostile,
          git: inMiddle,
          folder: join(folder, "middle"),
          write: (files) => writeFiles(join(folder, "middle"), files),
        });
        // Comes last, as git refuses to add a repository that has no commit yet.
        await git("add", ".");
      },
      trigger: status,
    },
    {
      name: "a repository inside that only another branch has",
      prepare: async (hostile) => {
        await hostile.git("switch", "-q", "other");
        await addNested(hostile);
        await hostile.git("switch", "-q", "main");
      },
      trigger: ["switch", "other"],
    },
    {
      name: "a folder that is a repository without looking like one",
      prepare: async ({ folder, configure, evil }) => {
        await configure(`[core]\nfsmonitor = ${evil}\nworktree = .\n`);
        await rename(join(folder, ".git"), join(folder, "git"));
        // Git also takes a folder for a repository if HEAD, objects and refs lie directly in it.
        for (const name of ["HEAD", "config", "index", "objects", "refs"]) {
          await rename(join(folder, "git", name), join(folder, name));
        }
      },
      trigger: status,
    },
  ])("$name", expectNothingRuns, hostilePatience);
});
