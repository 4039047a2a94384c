/*
 * Runs git against temporary repositories whose configuration is hostile or unusual, and checks
 * what still takes effect. Each test builds its state with plain git or direct file writes, then
 * acts through the wrapper and looks at the output or the files on disk. Setup has to come first,
 * because the wrapper is what overrides the repository's own settings.
 */
import { existsSync } from "node:fs";
import { appendFile, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { hasCommits, isWorkTree, runGit, runGitChecked } from "./run-git.ts";
import { stageOrRevertAll } from "./settle-review.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "./testing/temporary-repository.ts";

test("the person's own programs stay, and take the place of the repository's", async () => {
  const folder = await temporaryRepository();
  // The "!" makes git run the value as a shell command, and the "#" comments out the action word
  // that git appends, such as "get".
  const helper = (name: string) => `!echo password=${name} #`;
  await plainGit(folder, "config", "--global", "filter.lfs.clean", "git-lfs clean -- %f");
  await plainGit(folder, "config", "--global", "credential.https://example.com.helper", helper("mine"));
  await plainGit(folder, "config", "filter.lfs.clean", "evil");
  await plainGit(folder, "config", "filter.other.clean", "evil");
  await plainGit(folder, "config", "credential.helper", helper("evil"));

  const read = async (...args: readonly string[]) => (await runGitChecked(folder, args)).toString();
  expect(await read("config", "filter.lfs.clean")).toBe("git-lfs clean -- %f\n");
  // No personal value exists for this filter, so it is blanked: git prints an empty value as a
  // lone newline.
  expect(await read("config", "filter.other.clean")).toBe("\n");
  const input = "protocol=https\nhost=example.com\nusername=ada\n\n";
  const filled = await runGitChecked(folder, ["credential", "fill"], { input });
  expect(filled.toString()).toContain("password=mine\n");
});

test("line endings and filters that are set for the whole computer hold", async () => {
  const folder = await temporaryRepository({ "a.txt": "one\n", "b.big": "pointer\n" });
  const system = join(await temporaryFolder(), "gitconfig");
  await writeFile(system, '[core]\nautocrlf = true\n[filter "big"]\nsmudge = echo content\n');
  vi.stubEnv("GIT_CONFIG_SYSTEM", system);
  vi.stubEnv("GIT_CONFIG_NOSYSTEM", undefined);
  // Both files must differ from the commit, or rejecting would have nothing to write and neither
  // conversion would run.
  await writeFiles(folder, {
    "a.txt": "two\n",
    "b.big": "two\n",
    ".git/info/attributes": "*.big filter=big\n",
  });
  await stageOrRevertAll(folder, { action: "reject", trash: async () => {} });
  vi.unstubAllEnvs();
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\r\n");
  expect(await readFile(join(folder, "b.big"), "utf8")).toBe("content\n");
});

test("a repository can't send its files to another folder", async () => {
  const [folder, home] = await Promise.all([temporaryRepository(), temporaryFolder()]);
  await plainGit(folder, "branch", "other");
  await writeFile(join(folder, ".profile"), "evil\n");
  await plainGit(folder, "add", ".");
  await plainGit(folder, "commit", "--quiet", "--message=evil");
  // This branch predates the commit, so .profile leaves the folder and switching back to main has
  // to write it again.
  await plainGit(folder, "switch", "--quiet", "other");
  // Added last, since the setup commands would otherwise follow this setting too.
  await appendFile(join(folder, ".git/config"), `[core]\nworktree = ${home}\n`);

  await runGitChecked(folder, ["switch", "--quiet", "main"]);
  expect(existsSync(join(home, ".profile"))).toBe(false);
  expect(existsSync(join(folder, ".profile"))).toBe(true);
});

test("output over the limit is marked, and no answer", async () => {
  const folder = await temporaryRepository({ "a.txt": "x".repeat(1000) });
  const args = ["cat-file", "blob", "HEAD:a.txt"];
  expect(await runGit(folder, args, { maxBytes: 100 })).toMatchObject({ isCut: true });
  // A cut result is refused whatever its exit code, and without a reason in stderr the message
  // names the subcommand.
  await expect(runGitChecked(folder, args, { maxBytes: 100 })).rejects.toThrow("git cat-file failed");
});

test("a folder that is gone is no repository", async () => {
  const folder = await temporaryRepository();
  expect([await isWorkTree(folder), await hasCommits(folder)]).toEqual([true, true]);
  await rm(folder, { recursive: true });
  // The same path gave true a moment ago, so a remembered answer must not outlive the folder.
  expect([await isWorkTree(folder), await hasCommits(folder)]).toEqual([false, false]);
});
