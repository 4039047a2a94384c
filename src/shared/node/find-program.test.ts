import { chmod, mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { beforeAll, expect, test, vi } from "vitest";
import { findProgram } from "./find-program.ts";

let project: string;
let first: string;
let second: string;

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), "programs-"));
  [project, first, second] = [join(folder, "project"), join(folder, "first"), join(folder, "second")];
  const files = [join(project, "rg.exe"), join(first, "npx"), join(first, "npx.cmd"), join(second, "rg.exe")];
  for (const file of files) {
    await mkdir(join(file, ".."), { recursive: true });
    await writeFile(file, "");
    await chmod(file, 0o755);
  }
});

test("on Windows a program is taken from the search path and never from the working folder", async () => {
  vi.spyOn(process, "cwd").mockReturnValue(project);
  const env = { Path: ["", ".", "../project", first, `"${second}"`].join(delimiter) };
  const find = (name: string, endings?: readonly string[]) =>
    findProgram(name, env, { platform: "win32", endings });
  expect(await find("rg")).toBe(join(second, "rg.exe"));
  expect(await find("rg.exe")).toBe(join(second, "rg.exe"));
  expect(await find("npx", [".exe", ".cmd"])).toBe(join(first, "npx.cmd"));
  expect(await find("./rg")).toBe("./rg");
  await expect(find("npx")).rejects.toMatchObject({ code: "ENOENT" });
  expect(await findProgram("rg", env, { platform: "linux" })).toBe("rg");
});
