import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { correctMenuEntry } from "./menu-entry.ts";

test("the menu entry follows the application, and is made for nobody who has none", async () => {
  const folder = await mkdtemp(join(tmpdir(), "menu-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  await correctMenuEntry(folder, "App", ["/new/app"]);
  expect(await readdir(folder)).toEqual([]);

  const path = join(folder, "applications/app.desktop");
  await mkdir(join(folder, "applications"));
  await writeFile(path, '[Desktop Entry]\nName=App\nExec="/old/node" "/old/app"\n');
  await correctMenuEntry(folder, "App", ["/usr/bin/node", "/my $& apps/app"]);
  expect(await readFile(path, "utf8")).toBe(
    '[Desktop Entry]\nName=App\nExec=/usr/bin/node "/my \\\\$& apps/app"\n',
  );
});
