/*
 * Runs sign-ins and installs from start to end, with shell scripts as the agents' programs and a
 * local HTTP server as the package registry. The scripts keep their state in files under the home
 * folder, which the tests read to see what really ran. Job records are checked both while a job
 * runs and after it ended, since the address, the code prompt and the progress exist only in
 * between.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { mkdtemp, readdir, readFile } from "node:fs/promises";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { isProcessAlive } from "../../../../shared/node/is-process-alive.ts";
import { runChild } from "../../../../shared/node/run-child.ts";
import { codexProgramIn } from "../discovery/codex-releases.ts";
import { openLocalAgents, writeProgram } from "../testing/open-local-agents.ts";
import { LocalAgentJobs } from "./local-agent-jobs.ts";
import { codePromptShown, findSignInUrl } from "./terminal-output.ts";

/**
 * "login" runs the given script, and "login status" prints the status file or "Not logged in". A
 * sign-in therefore counts only if the script wrote that file.
 */
const codex = (login: string) => `
case "$*" in
  login) ${login};;
  "login status") cat "$HOME/status" || echo Not logged in;;
esac`;

// The address may exist only inside a terminal hyperlink, stand behind a help page or a local
// address, or be followed by punctuation or a colour code. In the last row nothing follows it, so
// more of it may still arrive and none is reported.
test.each([
  ["\x1b]8;;https://a.example/oauth?x=1\x07Sign in\x1b]8;;\x07", "https://a.example/oauth?x=1"],
  ["See https://a.example/help or (https://b.example/device).\r\n", "https://b.example/device"],
  ["http://localhost:1455 then \x1b[1mhttps://a.example/page\x1b[0m\n", "https://a.example/page"],
  ["Open https://a.example/oau", undefined],
])("the sign-in address in %j is %s", (output, url) => {
  expect(findSignInUrl(output)).toBe(url);
});

// The word "code" within an address is no prompt.
test.each([
  ["Paste code here if prompted > ", true],
  ["Your authorization code, please: ", true],
  ["Open https://a.example/authorize?response_type=code\n", false],
])("%j asks for a code: %s", (output, isAsking) => {
  expect(codePromptShown(output)).toBe(isAsking);
});

test("a sign-in shows its address, takes a code, and counts once the program confirms it", async () => {
  const login = `echo Open https://a.example/login; printf 'Paste code here > '; read code; echo "Logged in $code" > "$HOME/status"`;
  const { jobs, jobRecords, home } = await openLocalAgents({ codex: codex(login) });
  expect(jobs.sendCode("codex", "early")).toBe(false);
  const ending = jobs.login("codex");
  // A second login starts nothing and returns the running job's record at once, while `ending`
  // stays open.
  expect(await jobs.login("codex")).toMatchObject({ phase: "running" });
  await expect
    .poll(() => jobs.current())
    .toMatchObject([{ url: "https://a.example/login", needsCode: true }]);
  // Blank input and 4,097 characters, one over the limit, are refused and leave the prompt
  // waiting. The third loses its line break and outer spaces and is typed as "1234".
  expect([" \n", "x".repeat(4_097), " 12\n34 "].map((code) => jobs.sendCode("codex", code))).toEqual([
    false,
    false,
    true,
  ]);
  expect(await ending).toEqual({ agent: "codex", kind: "login", phase: "succeeded" });
  expect(await readFile(join(home, "status"), "utf8")).toBe("Logged in 1234\n");
  // The answered prompt stays in the terminal's output but must not be announced a second time.
  expect(jobRecords().filter(({ needsCode }) => needsCode)).toHaveLength(1);
});

// The script exits with 0 but writes no status file, so the check afterwards still says signed
// out. The detail keeps only the host, because the rest of a sign-in address can hold a secret.
test("a sign-in that ends well but changes nothing has failed, and its last words hide the address", async () => {
  const { jobs } = await openLocalAgents({ codex: codex("echo Try https://a.example/login?secret=1") });
  expect(await jobs.login("codex")).toMatchObject({ phase: "failed", detail: "Try https://a.example/…" });
});

test("a sign-in that ignores signals is ended by Cancel, and by its time limit", async () => {
  // The background `sleep` inherits the ignored signals, and its process id becomes the last part
  // of the address, where the test can read it.
  const stubborn = codex("trap '' HUP TERM; sleep 600 & echo https://a.example/$!; wait");
  const { jobs, programs, statuses, home } = await openLocalAgents({ codex: stubborn });
  const ending = jobs.login("codex");
  await expect.poll(() => jobs.current()[0]?.url).toBeDefined();
  const child = Number(jobs.current()[0]?.url?.split("/").at(-1));
  expect(jobs.cancel("codex")).toBe(true);
  // The child has to go as well, not just the shell that started it.
  await expect.poll(() => isProcessAlive(child)).toBe(false);
  expect([(await ending).phase, jobs.cancel("codex")]).toEqual(["cancelled", false]);

  // Nobody cancels this one, so the same abort has to be reported as "timeout".
  const hasty = new LocalAgentJobs({
    programs,
    statuses,
    home,
    emit() {},
    timeoutsMs: { login: 50, install: 50 },
  });
  expect((await hasty.login("codex")).phase).toBe("timeout");
});

test.each([
  ["whole", 0, "succeeded"],
  ["cut off", 18, "failed"],
])("an install script that arrives %s", async (_, exitCode, phase) => {
  // Copying curl to "installed" leaves a mark that the script ran; the rest creates a claude
  // program for the status check to find.
  const script =
    'cp "$HOME/bin/curl" "$HOME/bin/installed"; echo "#!/bin/sh" > "$HOME/bin/claude"; chmod +x "$HOME/bin/claude"';
  // This curl skips to the argument after "-o" and writes the script there, whole in both rows.
  // With exit code 18 the file must still not be run, which the missing mark proves.
  const curl = `while [ "$1" != -o ]; do shift; done; echo '${script}' > "$2"; exit ${exitCode}`;
  const { jobs, bin } = await openLocalAgents({ curl });
  expect((await jobs.install("claude")).phase).toBe(phase);
  expect(existsSync(join(bin, "installed"))).toBe(exitCode === 0);
});

type Serve = (response: ServerResponse, archive: Buffer) => unknown;
const half = (archive: Buffer) => archive.subarray(0, archive.length >> 1);

// Bytes 4 to 7 of a gzip file hold a time, so the changed archive has the same length and would
// still unpack: only the digest can tell. The cancelled row sends half and keeps the connection
// open, so that nothing but Cancel can end the job.
test.each<[string, Serve, string]>([
  ["is right", (response, archive) => response.end(archive), "succeeded"],
  ["was tampered with", (response, archive) => response.end(Buffer.from(archive).fill(1, 4, 8)), "failed"],
  ["breaks off", (response, archive) => response.write(half(archive), () => response.destroy()), "failed"],
  ["is cancelled", (response, archive) => response.write(half(archive)), "cancelled"],
])("a download of Codex that %s", async (_, serve, phase) => {
  const source = await mkdtemp(join(tmpdir(), "release-"));
  await writeProgram(codexProgramIn(join(source, "package")), "echo codex-cli 9.0.0");
  const { stdout: archive } = await runChild("tar", ["-czf", "-", "package"], { cwd: source });
  // The full length is announced even when half is sent, which gives the job a progress to report.
  const server = createServer((_, response) =>
    serve(response.setHeader("content-length", archive.length), archive),
  );
  await once(server.listen(0, "127.0.0.1"), "listening");
  // The cancelled row never ends its response, so open connections have to be closed by force.
  onTestFinished(() => server.close().closeAllConnections());
  const integrity = `sha512-${createHash("sha512").update(archive).digest("base64")}`;
  const { jobs, jobRecords, statuses, settings } = await openLocalAgents(
    { npm: `echo http://127.0.0.1:${(server.address() as AddressInfo).port}/` },
    { codexRelease: { version: "9.0.0", path: "codex.tgz", integrity } },
  );

  const ending = jobs.install("codex");
  if (phase === "cancelled") {
    // Progress starts at 0, so a higher value shows that Cancel comes in the middle of the
    // download.
    await expect.poll(() => jobRecords().at(-1)?.progress).toBeGreaterThan(0);
    jobs.cancel("codex");
  }
  expect(await ending).toEqual({ agent: "codex", kind: "install", phase });
  const isInstalled = phase === "succeeded";
  // Neither the archive nor the unpacking folder may remain, whatever the outcome.
  expect(await readdir(join(settings.userDataDir(), "agents/codex"))).toEqual(isInstalled ? ["9.0.0"] : []);
  expect((await statuses.check())[1]).toMatchObject(
    isInstalled ? { bundled: true, version: "9.0.0" } : { state: "missing" },
  );
});
