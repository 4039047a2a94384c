/*
 * Checks that a server's disk, asked over ssh, gives the guard the same picture as a local disk,
 * and that permission decisions follow from what lies on the server. Both tests start from a
 * helper that runs a server, trusts its host key and hands out the surroundings of the connection.
 * The first puts one set of paths to the remote reader and to the local disk and compares the
 * answers, which works because both see the same files. The second gives the server files of its
 * own and counts the round trips of each decision.
 */
import { chmod, mkdtemp, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { canHaveOwnFiles, SshServer, type SshServerOptions } from "../../../../tests/support/ssh-server.ts";
import { defaultIgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { writeFiles } from "../git/testing/temporary-repository.ts";
import { decidePermission } from "../guard/guard.ts";
import { type Disk, withDisk, withDiskOf } from "../guard/paths/disk.ts";
import { QuestionSession } from "./question-session.ts";
import { SshRemote } from "./ssh-remote.ts";

vi.setConfig({ testTimeout: 60_000 });

async function connect(options?: SshServerOptions) {
  const server = await SshServer.start(options);
  const { port, identityFile } = server;
  const connection = { id: "1a2b3c4d", name: "Build", host: "127.0.0.1", port, identityFile };
  const folder = await mkdtemp(join(tmpdir(), "ssh-"));
  const remote = new SshRemote(async () => folder, join(folder, "c"));
  // The host key is still unknown at this first contact, and only after it is there a key for
  // trustHostKey to accept.
  await remote.test(connection);
  await remote.trustHostKey(connection.id);
  return { server, surroundings: () => remote.surroundings(connection) };
}

test("a server's disk is seen like the one of this computer", async () => {
  // Other tests write beside that folder, and some of the paths lead out of the project.
  const root = join(await mkdtemp(join(tmpdir(), "disk-")), "a/b/project");
  // A backslash followed by "n" and a real line break stand side by side: toLine sends the first
  // as two backslashes and "n", the second as one backslash and "n", and the script must keep them
  // apart.
  const odd = "it's \\n a\n$HOME ğ*";
  await writeFiles(root, { [`${odd}/.b`]: "text\n", "deep/er/a": "", run: "12345", ".hidden": "\n" });
  await chmod(join(root, "run"), 0o755);
  // ".." counts from where a link leads, not from where it lies: "up/back" is "deep/er/back",
  // whose "../../up/.." goes to the root, on to "deep/er" and up to "deep". So "up/back/er/a" is
  // the file "deep/er/a".
  const links = {
    up: "deep/er",
    "deep/er/back": "../../up/..",
    loop: "loop",
    gone: "no/where",
    whole: "/usr/bin/env",
  };
  for (const [path, target] of Object.entries(links)) await symlink(target, join(root, path));
  const below = [
    ...[
      ...Object.keys(links),
      odd,
      `${odd}/.b`,
      "run",
      ".hidden",
      "deep",
      "missing/../x",
      "up/../er//./a",
      ".",
    ],
    ...["up/back/er/a", "gone/further", "run/below", "..", "deep/er/back/../.."],
  ].map((path) => `${root}/${path}`);
  const paths = [...below, "/", "/dev/null", "/proc/self/cwd/a", "/proc/1/root", `${root}/\0`];
  // Sizes are compared for files only, as the remote reader reports 0 for everything else. Names
  // and texts are left out for paths beyond the project, where two looks may differ.
  const look = (disk: Disk) =>
    paths.map((path) => ({
      path,
      realPath: disk.realPath(path),
      entry: disk.entry(path)?.kind === "file" ? disk.entry(path) : disk.entry(path)?.kind,
      names: path.startsWith(root) && [...disk.names(path)].sort(),
      links: [...disk.links(path)].sort(),
      text: path.startsWith(root) && disk.text(path),
    }));
  const { server, surroundings } = await connect();
  const { readDisk } = await surroundings();
  expect(await withDiskOf(readDisk, look)).toEqual(await withDisk(() => false, look));
  await server.close();
});

test("calls are judged by what lies on the server, after one look there", async ({ skip }) => {
  skip(!(await canHaveOwnFiles()), "only an administrator can give a server files of its own");
  const { server, surroundings } = await connect({ homeThere: "/srv" });
  await writeFiles(server.home, {
    ...{ "app/.env": "", "app/config/prod.key": "", "app/notes.txt": "", "app/a/x": "", "app/b/x": "" },
    ...{
      "app/plan.md": "",
      "app/.tavrinoignore": "plan.md\n",
      ".config/gh/hosts.yml": "",
      ".ssh/id": "",
      "other/x": "",
    },
  });
  await symlink(".env", join(server.home, "app/config.txt"));
  await symlink("../other", join(server.home, "app/out"));
  const ask = vi.spyOn(QuestionSession.prototype, "ask");
  const run = (command: string) => ["run_commands", { commands: [command] }] as const;
  // The last field is the expected action. "config.txt" is denied because it links to ".env",
  // "plan.md" because the project's own ignore file lists it, and "out/x" needs a question because
  // it leads to "/srv/other/x", outside the project.
  const calls: readonly (readonly [AgentMode, string, object, string])[] = [
    ["question", "read_files", { path: "config.txt" }, "deny"],
    ["question", ...run("cat config.txt"), "deny"],
    ["question", ...run("cat config/*"), "deny"],
    ["question", ...run("cat .e*"), "deny"],
    ["question", ...run("cat plan.md"), "deny"],
    ["question", ...run("cat notes.txt"), "allow"],
    ["ask", ...run("cat notes.txt"), "allow"],
    ["ask", ...run("diff -r a b"), "ask"],
    ["auto", ...run("cat ~/.ssh/id"), "ask"],
    ["auto", ...run("cat /srv/.ssh/id"), "ask"],
    ["auto", ...run("git status && npm test"), "allow"],
    ["auto", "editor", { path: "out/x" }, "ask"],
    ["auto", "editor", { path: "notes.txt" }, "allow"],
  ];
  const judge = async ([mode, tool, input]: (typeof calls)[number]) => {
    const place = await surroundings();
    const rules = {
      cwd: "/srv/app",
      safeCommands: true,
      orvaneIgnorePatterns: defaultIgnorePatterns,
      ...place,
    };
    return (await decidePermission(mode, tool, input, rules)).action;
  };
  for (const call of calls) {
    // The spy sits on the prototype and counts for every session, so without clearing the counts
    // would add up from call to call.
    ask.mockClear();
    expect([call, await judge(call), ask.mock.calls.length]).toEqual([call, call[3], 1]);
  }
  await server.restart();
  expect(await judge(["question", ...run("cat config.txt"), "deny"])).toBe("deny");
  await server.stop();
  // Without the server there is no decision at all: even for a plain "ls" the failure reaches the
  // caller instead of an action.
  await expect(judge(["question", ...run("ls"), ""])).rejects.toMatchObject({ failure: "unreachable" });
  await server.close();
});
