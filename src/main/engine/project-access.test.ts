/*
 * Checks which mentioned files reach the agent with a message, and from when on messages carry a
 * checkpoint.
 */
import { symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runChild } from "../../shared/node/run-child.ts";
import { openTestEngine } from "./testing/open-test-engine.ts";

test("mentioned files go along with the message, but none that is kept from agents", async () => {
  const { engine, gateway, project, request, idle } = await openTestEngine({
    replies: [{ text: "Read." }],
  });
  await writeFile(join(project, ".env"), "SECRET=1");
  await writeFile(join(project, "binary.bin"), "SECRET\0");
  // The name looks harmless, but the link leads to the private file, so a check of the name alone
  // would let it through.
  await symlink(".env", join(project, "harmless.txt"));
  const files = ["a.txt", ".env", "harmless.txt", "binary.bin", "../outside.txt", "gone.txt"];
  await idle(await engine.startThread(request({ files })));
  const sent = String(gateway.chats[0]?.messages[0]?.content);
  expect(sent).toContain('<file path="a.txt">\none\n');
  // Six files are mentioned; the private one, the link to it, the binary one, the one outside and
  // the missing one leave no trace.
  expect(sent.match(/<file path=/g)).toHaveLength(1);
  expect(sent).not.toContain("SECRET");
});

test("messages have a checkpoint as soon as the folder has become a repository", async () => {
  const { engine, project, request, idle, seen, send } = await openTestEngine({
    replies: [{ text: "One." }, { text: "Two." }],
  });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  await runChild("git", ["init", "--quiet"], { cwd: project });
  await send(threadId, "Again");
  // More than three items means that the second answer has arrived too.
  const { items } = await seen(threadId, ({ running, items: all }) => !running && all.length > 3);
  const checkpoints = items.flatMap((item) => (item.kind === "user" ? [item.checkpoint?.runCount] : []));
  // The first message was sent before there was a repository, so it has no checkpoint.
  expect(checkpoints).toEqual([undefined, 2]);
});
