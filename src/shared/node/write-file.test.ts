import { mkdir, mkdtemp, readdir, readFile, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeFileAtomic, writeFileAtomicSync } from "./write-file.ts";

const write = {
  waiting: writeFileAtomic,
  sync: async (path: string, data: string, mode?: number) => writeFileAtomicSync(path, data, mode),
};

test.each(Object.entries(write))(
  "a failed write (%s) keeps the old file and leaves nothing behind",
  async (_name, save) => {
    const folder = await mkdtemp(join(tmpdir(), "write-file-"));
    await save(join(folder, "a.json"), "old");
    expect((await stat(join(folder, "a.json"))).mode & 0o777).toBe(0o600);

    await save(join(folder, "a.json"), "new", 0o666);
    expect(await readFile(join(folder, "a.json"), "utf8")).toBe("new");
    expect((await stat(join(folder, "a.json"))).mode & 0o777).toBe(0o666);

    // The last step fails: a folder stands where the file should go.
    await mkdir(join(folder, "taken", "inside"), { recursive: true });
    await expect(save(join(folder, "taken"), "x")).rejects.toThrow();
    expect((await readdir(folder)).sort()).toEqual(["a.json", "taken"]);
  },
);
