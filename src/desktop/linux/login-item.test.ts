import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { execValue, openLoginItem } from "./login-item.ts";

test.each([
  [["/usr/bin/app", "--hidden"], "/usr/bin/app --hidden"],
  [["/opt/My App/app", ""], '"/opt/My App/app" ""'],
  [["/home/a$b/50%/app"], '"/home/a\\\\$b/50%%/app"'],
  [['a"b`c\\d'], '"a\\\\"b\\\\`c\\\\\\\\d"'],
])("the command %j is written as %s", (command, expected) => {
  expect(execValue(command)).toBe(expected);
});

test("the item comes and goes with the setting", async () => {
  const folder = await mkdtemp(join(tmpdir(), "login-item-"));
  const item = openLoginItem(folder, "App", ["/bin/app"]);
  await item.set(false);
  await item.set(true);
  expect(await readFile(join(folder, "autostart", "App.desktop"), "utf8")).toContain("Exec=/bin/app\n");
  await item.set(false);
  expect(await readdir(join(folder, "autostart"))).toEqual([]);
  await rm(folder, { recursive: true });
});
