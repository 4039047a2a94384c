/*
 * Checks that functions which are turned into source text refer to no name outside themselves,
 * since such a name would be undefined where the text runs. A mock of `callAsText` records each
 * text it produces, `programs` makes every calling module produce its texts, and `lint` has Biome
 * look for undeclared variables in them. The texts pile up in one shared list, which is linted
 * once after all the programs have run.
 */
import { spawnSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type * as CallAsText from "../../src/shared/call-as-text.ts";

/**
 * Vitest moves `vi.mock` above the imports, so the list its factory uses has to be hoisted as
 * well.
 */
const texts = vi.hoisted((): string[] => []);

vi.mock("../../src/shared/call-as-text.ts", async (importOriginal) => {
  const { callAsText, expression } = await importOriginal<typeof CallAsText>();
  // Passes the real text on unchanged, so the modules under test behave as they do without the
  // recording.
  const record: typeof callAsText = (run, ...args) => {
    const text = callAsText(run, ...args);
    texts.push(text);
    return text;
  };
  return { callAsText: record, expression };
});

const root = join(import.meta.dirname, "../..");
const folder = mkdtempSync(join(tmpdir(), "texts-"));
afterAll(() => rmSync(folder, { recursive: true }));

const functionsOf = (module: object): readonly (() => unknown)[] =>
  Object.values(module).filter((value) => typeof value === "function");

/** For each module that calls `callAsText`, what makes it do so for all of its functions. */
const programs: Readonly<Record<string, () => unknown>> = {
  "src/desktop/chromium/dialogs/dialogs.ts": async () => {
    const { createMessageBoxes } = await import("../../src/desktop/chromium/dialogs/message-boxes.ts");
    const { createFileDialogs } = await import("../../src/desktop/chromium/dialogs/file-dialogs.ts");
    createMessageBoxes({} as never);
    createFileDialogs({} as never, "/", async () => 0);
  },
  "src/desktop/chromium/page-program.ts": async () => {
    const { pageScript } = await import("../../src/desktop/chromium/page-program.ts");
    pageScript({ binding: "call", receiver: "shell", origin: "", isMac: false, icon: "" }, "");
  },
  "src/desktop/chromium/web/frame-program.ts": () =>
    import("../../src/desktop/chromium/web/frame-program.ts"),
  "src/desktop/chromium/web/view/view-program.ts": async () =>
    (await import("../../src/desktop/chromium/web/view/view-program.ts")).viewProgram("/"),
  "src/desktop/windows/win32/message-loop.ts": () =>
    import("../../src/desktop/windows/win32/message-loop.ts"),
  "src/main/computer/browser/page-scripts/typed-fields.ts": () =>
    import("../../src/main/computer/browser/page-scripts/typed-fields.ts"),
  "src/main/computer/browser/page-scripts/write-script.ts": async () => {
    const scripts = "../../src/main/computer/browser/page-scripts";
    const { writeScript } = await import("../../src/main/computer/browser/page-scripts/write-script.ts");
    for (const name of readdirSync(join(import.meta.dirname, scripts))) {
      // Skips the writer itself, the two shared modules and the tests; for example,
      // `typed-fields.ts` stays and `page-helpers.ts` does not.
      if (/^(?:write-script|page-tables|page-helpers)\.|\.test\./.test(name)) continue;
      for (const script of functionsOf(await import(join(import.meta.dirname, scripts, name)))) {
        writeScript(script, undefined, []);
      }
    }
  },
  "src/main/computer/script/script-page.ts": () => import("../../src/main/computer/script/script-page.ts"),
  "src/main/computer/script/worker-program.ts": () =>
    import("../../src/main/computer/script/worker-program.ts"),
  "src/main/computer/systems/macos/automation.ts": async () => {
    const { runAutomation } = await import("../../src/main/computer/systems/macos/automation.ts");
    // Starts no process and reports success at once, so the texts can be collected on systems
    // other than macOS.
    const run = async () => ({ code: 0, stdout: "[0]", stderr: "" });
    for (const program of functionsOf(await import("../../src/main/computer/systems/macos/programs.ts"))) {
      await runAutomation(run as never, program, undefined, { timeoutMs: 1, fallback: "" });
    }
  },
};

/** Returns what the linter says of names that a text does not declare itself. */
function lint(sources: readonly string[]): string {
  // With the recommended rules off, only undeclared names are reported and the style of the texts
  // doesn't matter.
  const rules = { recommended: false, correctness: { noUndeclaredVariables: "error" } };
  // What the arguments name, and the globals of macOS's scripts.
  const globals = ["argv", "require", "sendToHost", "signalShell", "tellShell", "transport"];
  const settings = {
    root: true,
    files: { maxSize: 10_000_000 },
    linter: { rules },
    javascript: { globals: [...globals, "$", "ObjC", "Application", "delay"] },
  };
  writeFileSync(join(folder, "biome.json"), JSON.stringify(settings));
  // Files are named by position, from `0.js` up. A later call with fewer sources overwrites the
  // first ones and lints the others again.
  for (const [index, source] of sources.entries()) writeFileSync(join(folder, `${index}.js`), source);
  const biome = join(root, "node_modules/.bin/biome");
  // Runs in the temporary folder so that the configuration written there applies. On Windows the
  // command in `.bin` is a script, which needs a shell to start.
  const { status, stdout, stderr } = spawnSync(biome, ["lint", "--colors=off", "."], {
    cwd: folder,
    encoding: "utf8",
    shell: process.platform === "win32",
  });
  return status === 0 ? "" : stdout + stderr;
}

test("functions that run elsewhere as text use nothing from outside themselves", async () => {
  const callers = readdirSync(join(root, "src"), { recursive: true, encoding: "utf8" })
    .map((path) => `src/${path.replaceAll("\\", "/")}`)
    .filter((path) => path.endsWith(".ts") && !path.endsWith("/call-as-text.ts"))
    .filter((path) => readFileSync(join(root, path), "utf8").includes("callAsText("));
  // Order counts here, so `programs` must stay sorted by path. A module that starts to call
  // `callAsText` fails this line until it has an entry.
  expect(Object.keys(programs)).toEqual(callers.sort());

  for (const [path, write] of Object.entries(programs)) {
    // The count must grow for each module; otherwise one that recorded nothing would pass the
    // linting unnoticed.
    const before = texts.length;
    // One module may have loaded the next.
    vi.resetModules();
    await write();
    expect(texts.length, path).toBeGreaterThan(before);
  }
  expect(lint(texts)).toBe("");

  // Proves that the linter does report: as text, `() => constant` has lost the declaration beside
  // it. Without this, a `lint` that found nothing at all would pass too.
  const constant = 1;
  expect(lint([String(() => constant)])).toContain("constant");
});
