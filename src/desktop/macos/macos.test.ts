/*
 * Runs the macOS desktop services against scripts in a temporary home folder that bear the names
 * of the system's programs. The scripts all start one Node program, which takes its answers from
 * state.json and can append what it was asked to a log. A test sets the state, calls a service and
 * compares the log or the files left behind. The state is read at each program start, so a change
 * counts from the next call on.
 */
import { mkdir, mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { writeFileAtomic } from "../../shared/node/write-file.ts";
import { macos } from "./macos.ts";

interface State {
  readonly defaults?: Readonly<Record<string, string>>;
  readonly isKeychainLocked?: boolean;
  readonly trashFailure?: string;
  readonly openFailure?: string;
}

/** A home folder that is also the whole search path, with stand-ins for the system's programs. */
async function createMac(initial: State = {}) {
  const home = await mkdtemp(join(tmpdir(), "mac-"));
  const source = join(import.meta.dirname, "testing/stand-in-program.mjs");
  for (const name of ["open", "security", "osascript", "defaults", "caffeinate"]) {
    // PATH holds nothing but this folder, so Node is named by its full path. `exec` keeps the
    // process id, so ending the started process ends Node itself and not just a shell around it.
    const script = `#!/bin/sh\nexec '${process.execPath}' '${source}' '${home}' ${name} "$@"\n`;
    await writeFile(join(home, name), script, { mode: 0o755 });
  }
  // Replaces the whole state: `set({})` also clears preferences and failures that were set before.
  const set = (state: State) => writeFileAtomic(join(home, "state.json"), JSON.stringify(state));
  // The appearance is followed by watching this folder, which has to exist before the services
  // open.
  await mkdir(join(home, "Library/Preferences"), { recursive: true });
  await Promise.all([set(initial), writeFile(join(home, "log"), "")]);
  const env = { HOME: home, PATH: home };
  return {
    home,
    env,
    set,
    // Gives the words after the kind: for "open", the line `["open","-R","/a"]` becomes
    // `["-R","/a"]`.
    async logged(kind: string): Promise<unknown[][]> {
      const lines = (await readFile(join(home, "log"), "utf8")).split("\n").filter(Boolean);
      const entries = lines.map((line): unknown[] => JSON.parse(line));
      return entries.filter(([first]) => first === kind).map((words) => words.slice(1));
    },
    async start(startCommand?: readonly string[]) {
      const folders = macos.folders("My App", env);
      const services = await macos.openServices({ name: "My App", folders, env, startCommand, runRole() {} });
      onTestFinished(services.dispose);
      // Until the keychain has answered, `isAvailable` is true whatever the outcome will be, and
      // decrypting has no key.
      await services.desktop.secrets.settled;
      return { ...services, ...services.desktop };
    },
  };
}

test("folders and language are the person's, and a second start reaches the first", async () => {
  const { home, env } = await createMac({ defaults: { AppleLanguages: '(\n    "zh-Hans-CN",\n    en\n)' } });
  const { userData } = macos.folders("App", env);
  expect(userData).toBe(join(home, "Library/Application Support/App"));
  expect(await macos.locale(env)).toBe("zh-Hans-CN");

  const claim = { name: "App", userData, env, onSecondStart: vi.fn(() => true) };
  const first = await macos.claimSingleInstance(claim);
  expect(await macos.claimSingleInstance(claim)).toBeUndefined();
  expect(claim.onSecondStart).toHaveBeenCalledOnce();
  first?.dispose();
});

test("secrets outlast a restart and a locked keychain, and the key stands on no command line", async () => {
  const mac = await createMac();
  const [one, other] = await Promise.all([mac.start(), mac.start()]);
  const sealed = one.secrets.encrypt("clé 🔑");
  expect(other.secrets.decrypt(sealed)).toBe("clé 🔑");

  const report = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => report.mockRestore());
  await mac.set({ isKeychainLocked: true });
  expect((await mac.start()).secrets.isAvailable).toBe(false);
  expect(report).toHaveBeenCalledWith(expect.stringContaining("not allowed"));

  await mac.set({});
  expect((await mac.start()).secrets.decrypt(sealed)).toBe("clé 🔑");
  const key = await readFile(join(mac.home, "item My App master-key"), "utf8");
  expect(JSON.stringify(await mac.logged("security"))).not.toContain(key);
});

test("addresses and paths reach `open` as one argument, and its failure is reported", async () => {
  const mac = await createMac();
  const desktop = await mac.start();
  const file = join(mac.home, "-a $(b).txt");
  await writeFile(file, "");
  await desktop.openAddress("https://a.example/?q=a b&c");
  await desktop.openLink("mailto:a@b.example");
  await desktop.openPath(file);
  await desktop.revealPath(file);
  // Neither `not` nor `yet` exists, so the search climbs to the home folder, which is opened
  // rather than selected.
  await desktop.revealPath(join(mac.home, "not/yet"));
  // This address and the missing path below are refused before `open` runs, so they leave no entry
  // in the log.
  await expect(desktop.openAddress("file:///etc/passwd")).rejects.toThrow("Not a web address");
  await expect(desktop.openPath(join(mac.home, "missing"))).rejects.toThrow("ENOENT");
  expect(await mac.logged("open")).toEqual([
    ["https://a.example/?q=a%20b&c"],
    ["mailto:a@b.example"],
    [file],
    ["-R", file],
    [mac.home],
  ]);
  await mac.set({ openFailure: "No application knows how to open it." });
  await expect(desktop.openPath(file)).rejects.toThrow("No application knows");
});

test("a file of any name moves to the Trash, or stays where it is with the reason", async () => {
  const mac = await createMac({ trashFailure: "The volume has no trash." });
  const { trash } = await mac.start();
  // Quotes, a line break, a backslash and `${a}` would break or change a script that the path was
  // pasted into.
  const name = `"); ü\n\\ \${a}'`;
  await writeFile(join(mac.home, name), "");
  await expect(trash(join(mac.home, name))).rejects.toThrow("The volume has no trash.");
  await mac.set({});
  await trash(join(mac.home, name));
  expect((await readdir(mac.home)).filter((entry) => entry.endsWith(name))).toEqual([`trashed ${name}`]);
});

test("notifications, displays and hiding other applications go through Cocoa", async () => {
  const mac = await createMac();
  const { notifications, screen, hideOtherApplications } = await mac.start();
  notifications.show({ title: 'Done "now"', body: "-e 完了", isSilent: true, onClick() {} });
  await expect.poll(() => mac.logged("notification")).toEqual([["-e 完了", { withTitle: 'Done "now"' }]]);

  // Cocoa counts y upwards from the bottom of the first screen, which is 900 high: 900 - 100 =
  // 800.
  expect(await screen.pointer()).toEqual({ x: 1500, y: 800 });
  // The top edge is 900 - (70 + 805) = 25 here and 900 - (0 + 1055) = -155 on the taller second
  // screen.
  expect(await screen.workAreaNear(10, 10)).toEqual({ x: 0, y: 25, width: 1440, height: 805 });
  expect(await screen.workAreaNear(1500, 800)).toEqual({ x: 1440, y: -155, width: 1920, height: 1055 });

  await hideOtherApplications?.([1]);
  // Process 1 was passed as the application's own, and 3 has a different activation policy from
  // the others, so 2 is left.
  expect(await mac.logged("hide")).toEqual([[2]]);
});

test("the appearance is followed", async () => {
  const mac = await createMac({ defaults: { AppleInterfaceStyle: "Dark" } });
  const { colourScheme } = await mac.start();
  expect(colourScheme.isDark).toBe(true);
  const changed = new Promise<void>((resolve) => colourScheme.onChange(resolve));
  // The state changes first, because the write to the file triggers a new read, and only a
  // different answer is announced.
  await mac.set({});
  await writeFile(join(mac.home, "Library/Preferences/.GlobalPreferences.plist"), "");
  await changed;
  expect(colourScheme.isDark).toBe(false);
});

test("the computer stays awake until the services end", async () => {
  const mac = await createMac();
  const { keepAwake, dispose } = await mac.start();
  keepAwake("A task runs");
  await expect
    .poll(() => mac.logged("caffeinate"))
    .toEqual([["-i", "-w", String(process.pid), expect.any(Number)]]);
  const holder = Number((await mac.logged("caffeinate"))[0]?.at(-1));
  expect(isProcessAlive(holder)).toBe(true);
  dispose();
  await expect.poll(() => isProcessAlive(holder)).toBe(false);
});

test("the login item is a launch agent with the exact command", async () => {
  const mac = await createMac();
  const { loginItem } = await mac.start(["/bin/node", "/R&D <1>/launch.mjs"]);
  const agents = join(mac.home, "Library/LaunchAgents");
  await loginItem.set(true);
  const [file = ""] = await readdir(agents);
  expect(await readFile(join(agents, file), "utf8")).toContain(
    "<array><string>/bin/node</string><string>/R&amp;D &lt;1&gt;/launch.mjs</string></array>",
  );
  await loginItem.set(false);
  expect(await readdir(agents)).toEqual([]);
});
