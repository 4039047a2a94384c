/*
 * Runs the application with pages from the page server and checks that the bridge, the file tree
 * and the editor work there. The connection and the project are saved first, and a restart then
 * switches to the server.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { startPageServer } from "../tools/page-server.ts";
import { createProject } from "./support/create-project.ts";
import { startDriving } from "./support/driving.ts";

test("pages of the development server use the bridge and the editor", {
  timeout: 180_000,
}, async (context) => {
  const server = await startPageServer();
  context.onTestFinished(server.close);
  await using driving = await startDriving();
  const { application, gateway, folder } = driving;
  const project = join(folder, "project");
  const large = "A line of a large file.\n".repeat(40_000);
  await createProject(project, { "notes.txt": "Served from the sources", "large.txt": large });
  await application.pickFile(project);
  await application.page.evaluate(
    async (connection) => {
      await window.orvane.saveConnection(connection);
      await window.orvane.addProject();
    },
    { gatewayUrl: gateway.url, apiKey: gateway.key },
  );

  // Environment variables are handed over when a process starts, so the change takes effect with
  // the restart.
  application.env.TAVRINO_PAGE_SERVER = server.origin;
  await application.restart();
  const { page } = application;
  page.setDefaultTimeout(90_000);
  await page.getByRole("tab", { name: "Files" }).click();
  await page.getByRole("treeitem", { name: "notes.txt" }).click();
  await page.getByRole("main").getByText("Served from the sources").waitFor();

  // A reply of this size reaches the page as a file.
  const read = await page.evaluate((root) => window.orvane.readFile(root, "large.txt"), project);
  // The text has 24 × 40,000 = 960,000 characters, and JSON writes each line break as two. A
  // complete reply is therefore longer than the text.
  expect(JSON.stringify(read).length).toBeGreaterThan(large.length);
});
