/*
 * Exercises attachments from the file on disk to the text that the model receives. Each test gets
 * two fresh folders, one as the project and one for files from outside it. The earlier tests call
 * the ingestion directly and compare its lines, its metadata and the copies left in the project.
 * The later ones run a whole engine against a test gateway, also with the project behind an SSH
 * server, and look at the messages sent and at what can be attached again.
 */
import { execFileSync } from "node:child_process";
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rm,
  symlink,
  truncate,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { SshServer } from "../../../../tests/support/ssh-server.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import { SshRemote } from "../../workspace/ssh/ssh-remote.ts";
import { RemoteThreads } from "../remote/remote-threads.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";
import { createThread } from "../threads/create-thread.ts";
import { ThreadRecords } from "../threads/thread-records.ts";
import { ingestAttachments } from "./ingest-attachments.ts";
import type { RunTool } from "./media-facts.ts";

// The machine may be busy.
vi.setConfig({ testTimeout: 30_000 });
const patient = { timeout: 20_000 };

let project: string;
let elsewhere: string;
beforeEach(async () => {
  // The temporary folder may itself lie behind a link. Resolving it first keeps these paths
  // comparable with the resolved ones that the code under test works with.
  project = await realpath(await mkdtemp(join(tmpdir(), "project-")));
  elsewhere = await realpath(await mkdtemp(join(tmpdir(), "elsewhere-")));
});

/**
 * The thread's project is always the project folder, while cwd may differ, as for a task that runs
 * in a copy. The default is read at each call, so a test that reassigns project gets its new
 * value.
 */
async function attach(paths: readonly string[], run?: RunTool, cwd = project) {
  const settings = await openTestStore();
  const threads = new ThreadRecords(settings, () => {});
  const remote = new RemoteThreads({ settings, threads, ssh: new SshRemote(async () => elsewhere) });
  const request = { prompt: "", projectPath: project, modelId: "", mode: "ask", effort: "auto" } as const;
  const thread = createThread(threads, { ...request, budgetUsd: null }, { cwd });
  const { metas, text } = await ingestAttachments({ settings, remote }, thread, paths, run);
  // The files are preceded by a blank line and an introductory sentence.
  return { metas, lines: text.split("\n").slice(3) };
}

async function file(name: string, content: string | Uint8Array, folder = elsewhere): Promise<string> {
  await writeFile(join(folder, name), content);
  return join(folder, name);
}

const copies = () => readdir(join(project, ".orvane/attachments")).then((names) => names.sort());

test("texts are read, everything else is named, and files from elsewhere are brought in", async () => {
  await mkdir(join(project, "docs"));
  // Eleven paths give eight entries. The folder and the missing file are dropped, and the relative
  // path at the end is the same file as the first one. Among the texts, long.log is one character
  // over 100,000 and gets cut, huge.log is named without being read, and really.txt holds a zero
  // byte, so its extension is not believed.
  const paths = [
    await file("notes.md", "Hello\nworld", join(project, "docs")),
    await file("old.txt", Buffer.from("caf\xe9", "latin1")),
    await file("wide.csv", Buffer.from("\ufeffa;b", "utf16le")),
    await file("long.log", "x".repeat(100_001)),
    await file("huge.log", "x".repeat(3 * 1024 ** 2)),
    await file("really.txt", Buffer.from([1, 0, 2])),
    await file('a "b".png', "png"),
    await file("film.MP4", "x".repeat(10_000)),
    elsewhere,
    join(elsewhere, "none.txt"),
    "docs/notes.md",
  ];
  const { metas, lines } = await attach(paths);
  const at = (name: string) => `path=".orvane/attachments/${name}"`;
  // The long run of x is shortened so that a failure stays readable. Sizes appear in whole KB and
  // at least 1, so the three bytes of really.txt show as 1 KB and the 10,000 of film.MP4 as 10 KB.
  expect(lines.map((line) => line.replace(/x{9,}/, "xxx"))).toEqual([
    ...['<file path="docs/notes.md">', "Hello", "world", "</file>"],
    ...[`<file ${at("old.txt")}>`, "café", "</file>"],
    ...[`<file ${at("wide.csv")}>`, "a;b", "</file>"],
    ...[`<file ${at("long.log")}>`, "xxx", "…(kısaltıldı)", "</file>"],
    `<attachment ${at("huge.log")} type="text" size="3.0 MB" />`,
    `<attachment ${at("really.txt")} type="text" size="1 KB" />`,
    `<attachment ${at("a &quot;b&quot;.png")} type="image" size="1 KB" />`,
    `<video ${at("film.MP4")} size="10 KB" />`,
  ]);
  expect(metas).toHaveLength(8);
  expect(metas[7]).toMatchObject({ name: "film.MP4", kind: "video", size: 10_000 });
  // A file that already lies in the project is referred to where it is, not copied.
  expect(await copies()).not.toContain("notes.md");
  expect(await attach([])).toEqual({ metas: [], lines: [] });
});

test("of equal names each content is brought in once", async () => {
  const other = await mkdtemp(join(tmpdir(), "other-"));
  const [one, two] = [await file("a.tar.gz", "one"), await file("a.tar.gz", "two", other)];
  const shown = async (path: string) => (await attach([path])).lines[0]?.split('"')[1];
  // The second file has the same name but other content, so it gets a number before its last
  // extension. When either is attached again, its content is found among the copies and that name
  // is reused.
  const expected = ["a.tar.gz", "a.tar-2.gz", "a.tar-2.gz", "a.tar.gz"];
  for (const [index, path] of [one, two, two, one].entries()) {
    expect(await shown(path)).toBe(`.orvane/attachments/${expected[index]}`);
  }
  expect(await readFile(join(project, ".orvane/attachments/a.tar-2.gz"), "utf8")).toBe("two");
});

test("a private or oversized file keeps the message from being sent, and nothing is brought in", async () => {
  const good = await file("good.txt", "good");
  await file(".env", "TOKEN=1");
  // The harmless name leads to the private file, so a check of the given name alone would let it
  // through. The error still names the path that was given.
  await symlink(join(elsewhere, ".env"), join(elsewhere, "innocent.txt"));
  for (const name of [".env", "innocent.txt"]) {
    await expect(attach([good, join(elsewhere, name)])).rejects.toThrow(`${name}: This file is off-limits`);
  }
  const large = await file("large.bin", "");
  // Extending the file by truncation gives it a size of 501 MB without writing that much data.
  await truncate(large, 501 * 1024 ** 2);
  await expect(attach([good, large])).rejects.toThrow("large.bin is too large (501.0 MB)");
  // The good file comes first in each list, yet not even the attachments folder exists: all paths
  // are checked before anything is written.
  expect(await readdir(project)).toEqual([]);
});

test("a task in a copy of the project keeps to what the project says", async () => {
  await file(".tavrinoignore", "/plans/", project);
  await mkdir(join(project, "plans"));
  const plan = await file("one.txt", "one", join(project, "plans"));
  // The ignore file lies in the project while the task works elsewhere, so the rules must be read
  // from the project's folder and not from cwd.
  await expect(attach([plan], undefined, elsewhere)).rejects.toThrow("one.txt: This file is off-limits");
});

test("a link in place of the folder for attachments is not followed", async () => {
  await symlink(elsewhere, join(project, ".orvane"));
  await expect(attach([await file("a.txt", "a")])).rejects.toThrow(".orvane is not a folder");
  // Only the source file is there, so nothing was written through the link before the refusal.
  expect(await readdir(elsewhere)).toEqual(["a.txt"]);
});

// The second value is where git is initialised, relative to the project. With "." the project has
// its own .git folder, whose exclude file gets a line; with ".." it has none, so the attachments
// folder gets its own .gitignore.
test.each([
  ["a repository", "."],
  ["a part of a repository", ".."],
])("in %s git does not see the attachments", async (_what, top) => {
  project = join(project, "part");
  await mkdir(project);
  const git = (...args: readonly string[]) =>
    execFileSync("git", args, { cwd: join(project, top) }).toString();
  git("init", "-q");
  await attach([await file("a.txt", "a")]);
  // A second round meets the exclude line or .gitignore that the first one left, and must neither
  // fail nor undo it.
  await attach([await file("b.txt", "b")]);
  // Without this check, an empty git status could also mean that nothing was copied.
  expect(await copies()).toContain("b.txt");
  expect(git("status", "--porcelain", "-uall")).toBe("");
});

test("where the system can, a document's text and a recording's length are told", async () => {
  // Stands in for the system's programs, so the result doesn't depend on the machine. The 125.4
  // seconds become 2m 5s, and where no program knows a length, as for mute.mov, the attribute is
  // left out.
  const run: RunTool = async (program, ...args) => {
    const answers: Record<string, string> = { osascript: "Chapter 1\n", mdls: "(null)" };
    if (program === "afinfo") return args[0]?.endsWith("song.mp3") ? "Estimated Duration: 125.4 sec" : "";
    return answers[program] ?? "";
  };
  const files = [await file("a.pdf", "%PDF"), await file("song.mp3", "x"), await file("mute.mov", "x")];
  expect((await attach(files, run)).lines.map((line) => line.replace(/ path="[^"]*"/, ""))).toEqual([
    ...['<pdf size="1 KB">', "Chapter 1", "</pdf>"],
    '<audio size="1 KB" duration="2m 5s" />',
    '<video size="1 KB" />',
  ]);
  expect((await attach(files)).lines[0]).toContain("(metin çıkarılamadı; taranmış bir PDF olabilir)</pdf>");
});

test("a message goes out with its attachments", async () => {
  const { engine, gateway, request, idle } = await openTestEngine({ replies: [{ text: "Read." }] });
  const paths = [await file("a.txt", "The content.")];
  const thread = await idle(await engine.startThread(request({ paths })));
  expect(thread.items[0]).toMatchObject({ attachments: [{ name: "a.txt", kind: "text", size: 12 }] });
  expect(JSON.stringify(gateway.chats[0]?.messages[0])).toContain("The content.");
});

test("to a project on a server the files are sent, each content once", async () => {
  const server = await SshServer.start();
  onTestFinished(() => server.close());
  const ssh = new SshRemote(async () => elsewhere, join(elsewhere, "c"));
  const { engine, gateway, settings, request, idle, send } = await openTestEngine({ ssh });
  const { port, identityFile } = server;
  const given = { name: "Build", host: "127.0.0.1", port, identityFile };
  const connection = await settings.saveSshConnection(given);
  await ssh.test(connection);
  await ssh.trustHostKey(connection.id);

  // Locally, something else exists at the path that the project has on the server.
  const remote = { connectionId: connection.id, path: project };
  const start = (paths: readonly string[]) =>
    engine.startThread(request({ projectPath: `ssh://${connection.id}${project}`, remote, paths }));
  const large = Buffer.alloc(5 * 1024 ** 2, "large");
  // A space and a leading dash are names that a command on the server could mistake for two
  // arguments or for an option.
  const names = [await file("a b.txt", "one"), await file("-large.bin", large)];
  const threadId = await start(names);
  await idle(threadId);
  // Only this file changes between the messages. It arrives under a new name beside the old copy,
  // while the large one, unchanged, is not stored a second time.
  await file("a b.txt", "two");
  await send(threadId, "And this", { paths: names });
  await vi.waitUntil(() => gateway.chats.length === 2, patient);
  const sent = gateway.chats.map(({ messages }) => String(messages.at(-1)?.content));
  expect(sent[0]).toContain('<file path=".orvane/attachments/a b.txt">\none\n');
  expect(sent[1]).toContain('<file path=".orvane/attachments/a b-2.txt">\ntwo\n');
  // The server runs on this machine, so its copies can be read straight from the local folder. The
  // .gitignore is there because the project has no repository.
  expect(await copies()).toEqual(["-large.bin", ".gitignore", "a b-2.txt", "a b.txt"]);
  expect(large.equals(await readFile(join(project, ".orvane/attachments/-large.bin")))).toBe(true);

  await server.stop();
  // With the server gone, the start fails with the connection's name rather than going ahead
  // without the files.
  await expect(start(names)).rejects.toThrow("“Build” can't be reached.");
});

test("what came with a message can be sent again, except for a file that is gone", async () => {
  const { engine, gateway, request, idle, seen, send } = await openTestEngine({
    replies: [{ text: "One." }],
  });
  const image = (content: string) => `data:image/png;base64,${Buffer.from(content).toString("base64")}`;
  const [kept, gone] = [await file("kept.txt", "1"), await file("gone.txt", "1")];
  const threadId = await engine.startThread(
    request({ images: [image("a"), image("b")], paths: [kept, gone] }),
  );
  await idle(threadId);
  gateway.answer({ text: "Two." });
  await send(threadId, "Do it", { images: [image("c")] });
  // Waits for the second answer, so that both messages of the person are in the state before their
  // ids are taken.
  const { items } = await seen(threadId, (state) => linesOf(state).includes("assistant Two."));
  const [first, second] = items.filter(({ kind }) => kind === "user");
  await rm(gone);
  const { files, missing } = await engine.returnedAttachments(threadId, first?.id ?? "");
  // Images come first, in the order they were sent, then the files under the paths they were
  // attached from, not those of the copies. The deleted file is only counted as missing.
  expect(files.map(({ dataUrl, path }) => dataUrl ?? path)).toEqual([image("a"), image("b"), kept]);
  expect(missing).toBe(1);
  expect(await engine.returnedAttachments(threadId, second?.id ?? "")).toEqual({
    files: [{ name: "", type: "image/png", bytes: 1, path: "", dataUrl: image("c") }],
    missing: 0,
  });
});
