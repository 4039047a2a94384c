import { chmod, mkdir, mkdtemp, realpath, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { StandInDesktop } from "../../../desktop/testing/stand-in.ts";
import { writeFiles } from "../../workspace/git/testing/temporary-repository.ts";
import { openTarget } from "./open-target.ts";

test("documents and folders are opened, and what could run is only shown", async () => {
  const home = await realpath(await mkdtemp(join(tmpdir(), "home-")));
  const desktop = new StandInDesktop();
  Object.assign(desktop.facts.folders, { home });
  await writeFiles(home, {
    "a b.md": "",
    "run.sh": "",
    "page.html": "",
    "X.app/Contents/a.txt": "",
    none: "",
  });
  await chmod(join(home, "page.html"), 0o755);
  await symlink("run.sh", join(home, "harmless.txt"));
  await mkdir(join(home, "folder"));

  const open = async (target: string) => {
    const isRevealed = await openTarget(target, desktop);
    const place = (isRevealed ? desktop.revealedPaths : desktop.openedPaths).at(-1)?.slice(home.length + 1);
    return `${isRevealed ? "shown" : "opened"} ${place}`;
  };
  expect(await open("~/a b.md")).toBe("opened a b.md");
  expect(await open(pathToFileURL(join(home, "a b.md")).href)).toBe("opened a b.md");
  expect(await open("~/folder")).toBe("opened folder");
  expect(await open("~/run.sh")).toBe("shown run.sh");
  expect(await open("~/page.html")).toBe("shown page.html");
  expect(await open("~/X.app")).toBe("shown X.app");
  expect(await open("~/X.app/Contents/a.txt")).toBe("shown X.app/Contents/a.txt");
  expect(await open("~/none")).toBe("shown none");
  expect(await open("~/harmless.txt")).toBe("shown run.sh");

  await openTarget("HTTPS://example.com/a", desktop);
  expect(desktop.openedAddresses).toEqual(["HTTPS://example.com/a"]);
  for (const target of ["~/gone", "a b.md", "javascript:alert(1)", "file://server/a", "https://", "/a\0"]) {
    await expect(openTarget(target, desktop), target).rejects.toThrow(`Not found: ${target}`);
  }
});
