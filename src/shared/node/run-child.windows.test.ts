import { copyFile, mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { runChild } from "./run-child.ts";

test("a program in the working folder is not taken for an installed one", async () => {
  const project = await mkdtemp(join(tmpdir(), "project-"));
  await copyFile(process.execPath, join(project, "rg.exe"));
  await expect(runChild("rg", ["--version"], { cwd: project })).rejects.toMatchObject({ code: "ENOENT" });
  const { code, stdout } = await runChild("cmd", ["/c", "echo", "hello"], { cwd: project });
  expect([code, stdout.toString().trim()]).toEqual([0, "hello"]);
});
