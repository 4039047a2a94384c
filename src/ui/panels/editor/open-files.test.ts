import { expect, test, vi } from "vitest";
import { CodePreloader } from "./code-preloader.ts";
import { standInDisk } from "./testing/stand-in-disk.ts";

test("a file has one model, however it is reached, until its last tab closes", async () => {
  const { files, models } = standInDisk({ "/p/sub/a.ts": "one" });
  // All three calls start before the first read has ended, so they must share the load in
  // progress. The last reaches the same address from a nested root and holds a claim of its own,
  // which is why the first `dispose` below leaves the model alone.
  const opened = await Promise.all([
    files.load("/p", "sub/a.ts"),
    files.open("/p", "sub/a.ts"),
    files.open("/p/sub", "a.ts"),
  ]);
  expect(new Set(opened.map(({ model }) => model)).size).toBe(1);
  files.dispose("/p", "sub/a.ts");
  expect(models.size).toBe(1);
  files.dispose("/p/sub", "a.ts");
  expect(models.size).toBe(0);
});

test("a tab that closes while its file loads leaves no model", async () => {
  const { files, models } = standInDisk({ "/p/a.ts": "one" });
  const opening = files.open("/p", "a.ts");
  // Nothing is there to remove yet; `open` itself has to notice, once loaded, that its claim is
  // gone.
  files.dispose("/p", "a.ts");
  await opening;
  expect(models.size).toBe(0);
});

test("what is typed during a save, or could not be written, stays unsaved", async () => {
  const { files, orvane } = standInDisk({ "/p/a.ts": "one" });
  const { model } = await files.open("/p", "a.ts");
  model.setValue("two");
  // The first write fails and the second is overtaken by typing. Both replacements are used up by
  // the third save, which really writes "three" and leaves the file clean.
  vi.spyOn(orvane, "writeFile")
    .mockResolvedValueOnce({ ok: false, error: "The disk is full." } as never)
    .mockImplementationOnce(async () => {
      model.setValue("three");
      return { ok: true, mtimeMs: 2 };
    });
  await expect(files.save("/p", "a.ts")).rejects.toThrow("The disk is full.");
  expect(files.isDirty("/p", "a.ts")).toBe(true);
  await files.save("/p", "a.ts");
  expect(files.isDirty("/p", "a.ts")).toBe(true);
  await files.save("/p", "a.ts");
  expect(files.isDirty("/p", "a.ts")).toBe(false);
});

// In turn: an untouched file follows the disk; two different changes conflict; equal changes
// don't, though their line endings differ; and a disk that still holds the old text is no
// conflict.
test.each([
  { typed: undefined, onDisk: "theirs\n", shown: "theirs\n", conflicts: [] },
  { typed: "mine\n", onDisk: "theirs\n", shown: "mine\n", conflicts: ["a.ts"] },
  { typed: "same\n", onDisk: "same\r\n", shown: "same\n", conflicts: [] },
  { typed: "mine\n", onDisk: "one\n", shown: "mine\n", conflicts: [] },
])("reloading with $typed typed and $onDisk on disk", async ({ typed, onDisk, shown, conflicts }) => {
  const { files, disk } = standInDisk({ "/p/a.ts": "one\n" });
  const { model } = await files.open("/p", "a.ts");
  if (typed) model.setValue(typed);
  disk.set("/p/a.ts", onDisk);
  // Reloading twice shows that a conflict is reported again for as long as it lasts, not only when
  // first noticed.
  expect([await files.reload(), await files.reload()]).toEqual([conflicts, conflicts]);
  expect([model.getValue(), files.isDirty("/p", "a.ts")]).toEqual([shown, typed !== undefined]);
});

test("a slow reload does not bring back the text from before a save", async () => {
  const { files, orvane } = standInDisk({ "/p/a.ts": "one" });
  const { model } = await files.open("/p", "a.ts");
  const before = await orvane.readFile("/p", "a.ts");
  // The reload gets the old answer "one", and late. Were the save not queued behind it, "two"
  // would be written first, the file would count as clean, and the late "one" would replace it.
  vi.spyOn(orvane, "readFile").mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 0, before)),
  );
  model.setValue("two");
  await Promise.all([files.reload(), files.save("/p", "a.ts")]);
  expect(model.getValue()).toBe("two");
});

test("an automatic save neither overwrites nor restores what someone else changed; one by hand does", async () => {
  const { files, disk } = standInDisk({ "/p/a.ts": "one" });
  (await files.open("/p", "a.ts")).model.setValue("mine");
  disk.set("/p/a.ts", "theirs");
  // The disk holds neither the "one" last read nor the "mine" in the model, so nothing is written.
  expect([await files.saveUnlessChanged("/p", "a.ts"), disk.get("/p/a.ts")]).toEqual([false, "theirs"]);
  disk.delete("/p/a.ts");
  await expect(files.saveUnlessChanged("/p", "a.ts")).rejects.toThrow("No such file.");
  // A save by hand doesn't read first, so it creates the deleted file again.
  await files.save("/p", "a.ts");
  expect(disk.get("/p/a.ts")).toBe("mine");
});

test("another project's code releases the preloaded models, but none with a tab or an edit", async () => {
  const texts = { "/p/a.ts": "", "/p/b.ts": "", "/p/c.ts": "", "/p/d.md": "", "/q/e.js": "" };
  const { files, orvane, models, disk } = standInDisk(texts);
  const preloader = new CodePreloader(orvane, files);
  await preloader.preload("/p");
  // The preloaded model is now older than the file. Opening it must read again rather than show
  // what the preloader left.
  disk.set("/p/a.ts", "newer");
  expect((await files.open("/p", "a.ts")).model.getValue()).toBe("newer");
  models.get("/p/b.ts")?.setValue("edited");
  await preloader.preload("/q");
  // "a.ts" stays for its tab and "b.ts" for its edit; "c.ts" has neither and goes.
  expect([...models.keys()]).toEqual(["/p/a.ts", "/p/b.ts", "/q/e.js"]);
});

test("a file without a tab is read again only for code navigation", async () => {
  const { files, orvane, models, disk } = standInDisk({ "/p/a.ts": "one", "/p/b.ts": "one" });
  const preloader = new CodePreloader(orvane, files);
  await Promise.all([files.open("/p", "a.ts"), preloader.preload("/p")]);
  const reads = vi.spyOn(orvane, "readFile");
  for (const path of ["/p/a.ts", "/p/b.ts"]) disk.set(path, "two");
  await files.reload();
  // Only the tab's file is read. The other is merely marked as outdated, and the next preload
  // brings it up to date.
  expect(reads.mock.calls).toEqual([["/p", "a.ts"]]);
  await preloader.preload("/p");
  expect(models.get("/p/b.ts")?.getValue()).toBe("two");
});

test("code navigation still reaches a file whose tab was closed without saving", async () => {
  const { files, orvane, models } = standInDisk({ "/p/a.ts": "one" });
  (await files.open("/p", "a.ts")).model.setValue("discarded");
  await new CodePreloader(orvane, files).preload("/p");
  files.dispose("/p", "a.ts");
  // The model with the edit is disposed at once, and a fresh one from the disk follows
  // asynchronously, hence the polling.
  await expect.poll(() => models.get("/p/a.ts")?.getValue()).toBe("one");
});

// Short files stop at 140, only 1,400 characters in all; long ones stop at 16, which is 8,000,000
// characters. So the number of files isn't the only limit.
test.each([
  [10, 140],
  [500_000, 16],
])("of 200 files of %i characters, %i are preloaded", async (length, count) => {
  const text = "x".repeat(length);
  const texts = Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`/p/${index}.ts`, text]));
  const { files, orvane, models } = standInDisk(texts);
  await new CodePreloader(orvane, files).preload("/p");
  expect(models.size).toBe(count);
});
