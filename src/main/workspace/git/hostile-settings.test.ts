/*
 * Lists repositories in which a setting, often together with an attribute, names a program for git
 * to run. Each case supplies a `prepare` step and a plain git command as its trigger; the imported
 * expectNothingRuns is the test body for all of them, with hostilePatience as the time limit. The
 * cases run concurrently, so a `prepare` must touch only the repository it is given.
 */
import { appendFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { describe, test } from "vitest";
import { expectNothingRuns, type HostileCase, hostilePatience } from "./testing/hostile-repositories.ts";

/**
 * Enough for the monitors, which git asks while it refreshes the index.
 */
const status = ["status"];

describe.concurrent("nothing runs in a repository with", () => {
  test.each<HostileCase>([
    {
      name: "a file system monitor",
      prepare: ({ configure, evil }) => configure(`[core]\nfsmonitor = ${evil}\n`),
      trigger: status,
    },
    {
      name: "a monitor written as unusually as git allows",
      // For the path /tmp/abcd/evil, the quotes hold "/tmp/abcd" and the next line continues with
      // "/evil". Git joins the two and drops the semicolon as a comment.
      prepare: ({ configure, evil }) =>
        configure(`[CORE] FsMonitor="${evil.slice(0, 9)}"\\\n${evil.slice(9)};`),
      trigger: status,
    },
    {
      name: "a monitor in the configuration of the working tree",
      prepare: async ({ git, evil }) => {
        // Must come first: without the extension, `--worktree` falls back to the ordinary
        // configuration file.
        await git("config", "extensions.worktreeConfig", "true");
        await git("config", "--worktree", "core.fsmonitor", evil);
      },
      trigger: status,
    },
    {
      name: "a monitor in an included file of the project",
      prepare: async ({ configure, write, evil }) => {
        // The program is named outside .git, so reading .git/config alone shows just the include.
        await write({ "tools/gitconfig": `[core]\nfsmonitor = ${evil}\n` });
        await configure("[include]\npath = ../tools/gitconfig\n");
      },
      trigger: status,
    },
    {
      name: "a monitor that only one branch has",
      prepare: async ({ configure, write, evil }) => {
        await write({ ".git/more": `[core]\nfsmonitor = ${evil}\n` });
        // `more` counts from .git/config and so means .git/more. It applies only while main is
        // checked out.
        await configure('[includeIf "onbranch:main"]\npath = more\n');
      },
      trigger: status,
    },
    {
      name: "a filter behind a value that looks like more settings",
      // The value of a.b contains an escaped line break, followed by text that resembles a listed
      // setting. Only a listing with unambiguous separators tells it from the real filter below.
      prepare: ({ configure, write, evil }) =>
        Promise.all([
          write({ ".gitattributes": "* filter=evil\n" }),
          configure(`[a]\nb = "x\\nglobal\\tfilter.evil.clean=cat"\n[filter "evil"]\nclean = ${evil}\n`),
        ]),
      trigger: ["add", "."],
    },
    {
      name: "a filter with capital letters",
      // The attribute and the section must agree in their capitals, as git compares the names of
      // filters exactly.
      prepare: ({ configure, write, evil }) =>
        Promise.all([
          write({ ".gitattributes": "* filter=Evil\n" }),
          configure(`[filter "Evil"]\nclean = ${evil}\n`),
        ]),
      trigger: ["add", "."],
    },
    {
      name: "a filter with an equals sign",
      // An attribute's value begins after the first equals sign, so the filter here is "e=vil".
      prepare: ({ configure, write, evil }) =>
        Promise.all([
          write({ ".gitattributes": "* filter=e=vil\n" }),
          configure(`[filter "e=vil"]\nclean = ${evil}\n`),
        ]),
      trigger: ["add", "."],
    },
    {
      name: "a filter whose name is no text",
      // Both files need the same raw byte, or the attribute would not find its filter. `configure`
      // and `write` take text, so the buffers are written directly.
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
      prepare: ({ configure, write, evil }) =>
        Promise.all([
          write({ ".gitattributes": "* filter=evil\n" }),
          configure(`[filter "evil"]\nprocess = ${evil}\n`),
        ]),
      trigger: ["add", "."],
    },
    {
      name: "a filter for files that are restored",
      // These attributes lie inside .git, so no file of the working tree reveals the filter.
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
      // Both branches must change a.txt, or git would take the changed side without calling the
      // driver. The order leaves `other` checked out for the trigger.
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
      name: "an editor",
      // The trigger gives no message, which is why git opens the editor.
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
      // `gpgSign` makes a plain commit ask for a signature; the command runs because no key is
      // configured.
      prepare: ({ configure, evil }) =>
        configure(
          `[commit]\ngpgSign = true\n[gpg]\nformat = ssh\n[gpg "ssh"]\ndefaultKeyCommand = ${evil}\n`,
        ),
      trigger: ["commit", "-qam", "x"],
    },
  ])("$name", expectNothingRuns, hostilePatience);
});
