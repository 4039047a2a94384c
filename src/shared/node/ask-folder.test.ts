import { tmpdir } from "node:os";
import { beforeEach, expect, test, vi } from "vitest";
import { askFolder, onFolderReturned } from "./ask-folder.ts";

const drive = vi.hoisted(() => ({ calls: [] as string[], answer: Promise.resolve() }));

vi.mock("node:fs/promises", async (original) => {
  const files = await original<typeof import("node:fs/promises")>();
  const remembered = "/network/remembered";
  const askDrive = async (path: string) => {
    drive.calls.push(path);
    await drive.answer;
  };
  return {
    ...files,
    async stat(path: string) {
      if (!path.startsWith("/network/")) return files.stat(path);
      if (path !== remembered) await askDrive(path);
      return files.stat("/");
    },
    async statfs(path: string) {
      if (path === remembered) await askDrive(path);
      return files.statfs("/");
    },
  };
});

let reconnect: () => void;
beforeEach(() => {
  drive.answer = new Promise((resolve) => {
    reconnect = resolve;
  });
});

test("projects on a drive that doesn't answer cost neither the others nor more than one call each", async () => {
  const silent = ["/network/a", "/network/b", "/network/c", "/network/remembered"];
  const ask = () =>
    Promise.all([
      ...silent.map((path) => askFolder(path, 300)),
      ...[tmpdir(), "/missing"].map((path) => askFolder(path)),
    ]);
  const expected = [...silent.map(() => "silent"), "folder", "none"];
  expect(await ask()).toEqual(expected);
  expect(await ask()).toEqual(expected);
  expect(drive.calls).toEqual(silent);

  const returned = new Promise<void>((resolve) => onFolderReturned(resolve));
  reconnect();
  await returned;
  expect(await askFolder("/network/a")).toBe("folder");

  drive.calls.length = 0;
  await Promise.all(Array.from({ length: 50 }, () => askFolder("/network/a")));
  expect(drive.calls).toHaveLength(2);
});
