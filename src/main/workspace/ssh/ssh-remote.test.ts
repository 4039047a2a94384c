import { chmod, mkdir, mkdtemp, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { SshServer } from "../../../../tests/support/ssh-server.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { privateFolder } from "./private-folder.ts";
import { isInvalidRemotePath, sshOptions, sshTarget } from "./ssh-arguments.ts";
import { classifySshFailure, SshConnectionError } from "./ssh-failure.ts";
import { SshRemote } from "./ssh-remote.ts";

// This limit covers tests but not hooks, so `beforeAll` passes its own.
vi.setConfig({ testTimeout: 60_000 });

let server: SshServer;
let connection: SshConnection;

beforeAll(async () => {
  server = await SshServer.start();
  const { port, identityFile } = server;
  connection = { id: "1a2b3c4d", name: "Build", host: "127.0.0.1", port, identityFile };
}, 60_000);
afterAll(() => server.close());

/**
 * With a fresh folder, neither trusted keys nor open shared connections carry over from another
 * test. Ssh checks no host key when it joins an open connection.
 */
async function openRemote() {
  const folder = await mkdtemp(join(tmpdir(), "ssh-"));
  const remote = new SshRemote(async () => folder, join(folder, "c"));
  return { remote, knownHosts: () => readFile(join(folder, "known_hosts"), "utf8"), folder };
}

test("a server is trusted once the person has seen its key, and no longer when that has changed", async () => {
  const { remote, knownHosts, folder } = await openRemote();
  const first = await remote.test(connection);
  expect(first).toMatchObject({ ok: false, failure: "host-key-unknown" });
  // On success this would be `true`, which fails the matcher; otherwise the type narrows to the
  // failure with its fingerprints.
  expect(first.ok || first.fingerprints).toContainEqual(expect.stringMatching(/SHA256:.*\(ED25519\)/));
  // The file exists because asking for the paths creates it empty. Scanning alone must not add a
  // key.
  expect(await knownHosts()).toBe("");

  expect(await remote.trustHostKey("other")).toBe(false);
  expect(await remote.trustHostKey(connection.id)).toBe(true);
  // The scan is dropped on first use, so one look at the fingerprints allows one trust.
  expect(await remote.trustHostKey(connection.id)).toBe(false);
  expect(await remote.test(connection)).toEqual({ ok: true, home: server.home });
  expect((await stat(join(folder, "known_hosts"))).mode & 0o777).toBe(0o600);

  const trusted = await knownHosts();
  await server.renewHostKey();
  const { message } = (await remote.test(connection)) as { message: string };
  expect(message).toContain("The key of “Build” has changed since it was trusted.");
  expect(message).toContain(`remove its old keys from ${join(folder, "known_hosts")} and try again.`);
  // Only an unknown key leads to a scan. A changed one is reported before that, and nothing is
  // written.
  expect(await knownHosts()).toBe(trusted);
});

test("a key that was shown too long ago is not trusted", async () => {
  const { remote, knownHosts } = await openRemote();
  await remote.test(connection);
  // One millisecond beyond the 600,000 allowed. Without fake timers this changes only the date, so
  // timeouts and file access go on as usual.
  vi.setSystemTime(Date.now() + 600_001);
  try {
    expect(await remote.trustHostKey(connection.id)).toBe(false);
  } finally {
    vi.useRealTimers();
  }
  expect(await knownHosts()).toBe("");
});

test("why a server can't be used is told in words", async () => {
  const { remote } = await openRemote();
  await remote.test(connection);
  await remote.trustHostKey(connection.id);
  // What follows must not use the connection that this opens.
  expect(await remote.test(connection)).toMatchObject({ ok: true });
  const otherKey = join(server.home, "..", "host-key");
  // Each change gives another socket name, the key file through its hash and port or host through
  // "%C", so the open connection can't answer for it.
  const cases = [
    [{ identityFile: otherKey }, "auth", "“Build” refused the sign-in."],
    [{ port: 1 }, "unreachable", "“Build” can't be reached."],
    [{ host: "no-such-host.invalid" }, "unreachable", "“Build” can't be reached."],
  ] as const;
  for (const [change, failure, message] of cases) {
    const result = await remote.test({ ...connection, ...change });
    expect(result).toMatchObject({ ok: false, failure, message: expect.stringContaining(message) });
  }
});

test("a folder is found as it is typed, also when the start-up file of the shell talks", async () => {
  const { remote } = await openRemote();
  await remote.test(connection);
  await remote.trustHostKey(connection.id);
  await writeFile(join(server.home, ".bashrc"), "echo Welcome; echo really >&2\n");
  // The quote, the space and the dollar sign show that a path reaches the server as one word and
  // is not expanded there.
  await mkdir(join(server.home, "it's $HOME"));
  await symlink("it's $HOME", join(server.home, "link"));
  const find = (path: string) => remote.resolveFolder(connection, path);
  expect(await find("~")).toBe(server.home);
  expect(await find("~/link")).toBe(join(server.home, "it's $HOME"));
  expect(await find(join(server.home, "it's $HOME"))).toBe(join(server.home, "it's $HOME"));
  // Had the shell run the part after the semicolon, `pwd` would have succeeded and returned a
  // folder.
  await expect(find("~/gone; pwd")).rejects.toThrow("“~/gone; pwd” isn't a folder on “Build”.");
  expect(await remote.test(connection)).toEqual({ ok: true, home: server.home });

  // The shell exits with code 0 before the mark is printed, so what it wrote becomes the reason in
  // the message.
  await writeFile(join(server.home, ".bashrc"), "echo Only for backups.; exit\n");
  const refused = { ok: false, message: "SSH to “Build” failed: Only for backups." };
  expect(await remote.test(connection)).toMatchObject(refused);
});

test("a folder for sockets that somebody else could have prepared is not used", async () => {
  const folder = await mkdtemp(join(tmpdir(), "ssh-"));
  const usual = join(folder, "usual");
  expect(await privateFolder(usual)).toBe(usual);
  // Others may read this folder but not write to it, so it is kept and only its mode is tightened.
  await chmod(usual, 0o755);
  expect(await privateFolder(usual)).toBe(usual);
  expect((await stat(usual)).mode & 0o777).toBe(0o700);

  await mkdir(join(folder, "open"));
  // The umask limits the mode that `mkdir` gives, so it is set separately.
  await chmod(join(folder, "open"), 0o777);
  await writeFile(join(folder, "file"), "");
  await symlink(usual, join(folder, "link"));
  for (const name of ["open", "file", "link"]) {
    const fresh = await privateFolder(join(folder, name));
    expect(fresh).toMatch(new RegExp(`${name}-\\w{6}$`));
    expect((await stat(fresh)).mode & 0o777).toBe(0o700);
  }
  expect(await readdir(usual)).toEqual([]);
});

test("ssh is told everything that it needs, and nothing that a connection could slip in", () => {
  const paths = { controlFolder: "/tmp/c", knownHosts: "/a b/known_hosts" };
  const options = sshOptions({ port: 2222, identityFile: " ~/key " }, paths).join(" ");
  expect(options).toContain('-o UserKnownHostsFile="/a b/known_hosts" ~/.ssh/known_hosts');
  expect(options).toMatch(
    /-o BatchMode=yes .*-o StrictHostKeyChecking=yes .*-p 2222 -i ~\/key -o IdentitiesOnly=yes$/,
  );
  // The options are an array here, so this looks for a whole argument "-p".
  expect(sshOptions({}, paths)).not.toContain("-p");
  expect([sshTarget({ host: "h" }), sshTarget({ host: " h ", user: " me " })]).toEqual(["h", "me@h"]);
});

// `true` means refused. Spaces around a path are trimmed first, and the last row has 4,097
// characters, one too many.
test.each([
  ["", true],
  ["/srv/app", false],
  [" ~ ", false],
  ["~/a", false],
  ["~me/a", true],
  ["srv", true],
  ["/a\nb", true],
  [`/${"a".repeat(4096)}`, true],
])("%j is no path on a server: %s", (path, expected) => {
  expect(isInvalidRemotePath(path)).toBe(expected);
});

// The first row also contains the sign of an unknown key, and passes only because the changed key
// is looked for earlier.
test.each([
  [
    "@@@ WARNING: REMOTE HOST IDENTIFICATION HAS CHANGED! @@@\nHost key verification failed.",
    "host-key-changed",
  ],
  ["No ED25519 host key is known for h and you have requested strict checking.", "host-key-unknown"],
  ["me@h: Permission denied (publickey).", "auth"],
  ["ssh: connect to host h port 22: No route to host", "unreachable"],
  ["client_loop: send disconnect: Broken pipe", "disconnected"],
  ["Bad owner or permissions on ~/.ssh/config", "other"],
])("%j means %s", (output, expected) => {
  expect(classifySshFailure(output)).toBe(expected);
});

test("of a long complaint the last two lines are shown", () => {
  // "second " takes 7 of the 300 characters, which leaves 293 for the long line. The final line
  // break is trimmed, so it doesn't count as a line.
  const { message } = new SshConnectionError("other", "Build", `first\nsecond\n${"x".repeat(400)}\n`);
  expect(message).toBe(`SSH to “Build” failed: second ${"x".repeat(293)}`);
});
