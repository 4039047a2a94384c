/*
 * Follows processes started in a terminal until their end, and an agent's work in a folder on an
 * SSH server. The first test takes a process id from the terminal's output and asks the system
 * about it after a reload and after a restart. The second saves a connection, trusts the server,
 * and lets a command write a file that can be read directly from the server's home folder.
 */
import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import type { Application } from "./support/application.ts";
import { test } from "./support/connected-test.ts";
import { SshServer } from "./support/ssh-server.ts";

async function addProject(application: Application, folder: string): Promise<void> {
  await application.pickFile(folder);
  await application.page.evaluate(() => window.orvane.addProject());
}

/** Runs a program in a new terminal of the folder. Returns its process id. */
const runInTerminal = (page: Page, folder: string): Promise<number> =>
  page.evaluate(async (root) => {
    const { orvane } = window;
    // Subscribes before the terminal is created, so no output is missed. The chunks are joined,
    // because the number may arrive in two pieces.
    const number = new Promise<number>((resolve) => {
      let text = "";
      orvane.onUpdate((update) => {
        if (update.type === "term-data") text += update.data;
        const [, found] = /\[(\d+)\]/.exec(text) ?? [];
        if (found) resolve(Number(found));
      });
    });
    const answer = await orvane.termCreate(root);
    if (!answer.ok) throw new Error(answer.error);
    // exec keeps the process id, so the number printed by the shell is that of the sleeping
    // program. The echo of the typed line shows "[$$]", which the pattern skips for want of
    // digits.
    orvane.termWrite(answer.id, "sh -c 'echo \"[$$]\"; exec sleep 1000'\r");
    return number;
  }, folder);

test("what runs in a terminal ends with the page that opened it, and with the application", async ({
  application,
  folder,
}) => {
  await addProject(application, folder);
  const first = await runInTerminal(application.page, folder);
  expect(isProcessAlive(first)).toBe(true);
  await application.page.reload();
  await expect.poll(() => isProcessAlive(first)).toBe(false);

  const second = await runInTerminal(application.page, folder);
  await application.restart();
  // Not polled, unlike after the reload: the process must be gone by the time the restart has
  // finished.
  expect(isProcessAlive(second)).toBe(false);
});

test("an agent works on a server once the person has trusted it", async ({ application, gateway }) => {
  await using server = await SshServer.start();
  const project = join(server.home, "app");
  await mkdir(project);
  const { port, identityFile } = server;
  const added = await application.page.evaluate(
    async (connection) => {
      const { orvane } = window;
      const saved = await orvane.sshSave(connection);
      if (!saved.ok) throw new Error(saved.error);
      const { id } = saved.connection;
      const request = { connectionId: id, path: "~/app" };
      // Asked before the server is trusted, and expected to be refused. The same request is
      // repeated after sshTrust.
      const early = await orvane.addRemoteProject(request);
      await orvane.sshTest(id);
      await orvane.sshTrust(id);
      // An answer without a path leaves the empty one, which the pattern below doesn't match.
      const { path } = { path: "", ...(await orvane.addRemoteProject(request)) };
      return { path, early, local: await orvane.writeFile(path, "a.txt", "") };
    },
    { name: "Build", host: "127.0.0.1", port, identityFile },
  );
  expect(added).toMatchObject({
    path: expect.stringMatching(/^ssh:\/\/[0-9a-f]{8}\/.*\/app$/),
    early: { ok: false, error: expect.stringContaining("Confirm its fingerprint") },
    local: { ok: false, error: "This isn't available for a folder on a server." },
  });

  const commands = ["pwd > where.txt"];
  gateway.answer(
    { toolCalls: [{ name: "run_commands", input: { commands } }] },
    { text: "See [the file](where.txt)." },
  );
  await application.page.evaluate(async (projectPath) => {
    const [model] = (await window.orvane.listModels()).models;
    const answer = await window.orvane.startThread({
      projectPath,
      prompt: "Where are you?",
      mode: "auto",
      modelId: model?.id ?? "",
      effort: "auto",
      budgetUsd: null,
    });
    if (!answer.ok) throw new Error(answer.error);
  }, added.path);
  // The file is missing until the agent's command has run. An empty string in its place keeps the
  // polling going.
  const where = () => readFile(join(project, "where.txt"), "utf8").catch(() => "");
  await expect.poll(where).toBe(`${project}\n`);

  const { page } = application;
  await page.reload();
  await page.getByRole("button", { name: /Where are you/ }).click();
  await page.getByRole("link", { name: "the file" }).click();
  await page.getByText("This project is on a server.").waitFor();
});
