/*
 * Installs version 1.0.0 of a packaged build in a private home folder, lets it fetch version 1.1.0
 * from a local https feed, and follows it through a SIGKILL in mid-download to a restart as the
 * new version. The stages of the one long test build on each other through what lies on disk: the
 * installation, the archive and the browser profile. Small helpers run programs, serve the feed,
 * find the main window and end the application that has restarted itself.
 */
import { spawn } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { once } from "node:events";
import { readdir, readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Browser } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { openFileServer } from "../src/main/core/testing/file-server.ts";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import { runChild } from "../src/shared/node/run-child.ts";
import { externalPackages } from "../tools/external-packages.ts";
import { Gateway } from "../tools/gateway/gateway.ts";
import { createArchive, writeFeed, writeInstallation } from "../tools/package/archive.ts";
import { browserWithFlags } from "./support/browser-with-flags.ts";
import { connectToBrowser, forgetBrowserPort } from "./support/connect-browser.ts";
import { endingWithUs } from "./support/ending-with-us.ts";
import { endProgram, openPrivateBus } from "./support/private-bus.ts";
import { openPrivateDisplay } from "./support/private-display.ts";
import { waitFor } from "./support/wait-for.ts";

/**
 * Made anew for each run. The private half goes to writeFeed, the public half into the settings of
 * both versions, so the installed application holds the key that belongs to the feed.
 */
const { publicKey, privateKey } = generateKeyPairSync("ed25519", {
  publicKeyEncoding: { type: "spki", format: "pem" },
  privateKeyEncoding: { type: "pkcs8", format: "pem" },
});

async function run(program: string, args: readonly string[], cwd: string, env?: NodeJS.ProcessEnv) {
  const { code, stderr } = await runChild(program, args, { cwd, env });
  expect(code, String(stderr)).toBe(0);
}

/** Serves the files of a folder over https, with a certificate that is written to "feed.crt" beside it. */
async function openFeed(folder: string) {
  // TLS clients compare an IP address with subjectAltName, not with the CN. The paths are relative
  // to the folder, because the line is split at its spaces and a path with a space would fall
  // apart.
  const request = "req -x509 -newkey ed25519 -nodes -subj /CN=feed -addext subjectAltName=IP:127.0.0.1";
  await run("openssl", `${request} -keyout ../feed.key -out ../feed.crt`.split(" "), folder);
  const [key, cert] = await Promise.all(
    ["key", "crt"].map((kind) => readFile(join(folder, `../feed.${kind}`))),
  );
  const feed = await openFileServer({ key, cert });
  // Read once into memory, so what is written to the folder later isn't served. The key and
  // certificate lie beside the folder and stay out of the list.
  for (const name of await readdir(folder)) feed.files.set(name, await readFile(join(folder, name)));
  return feed;
}

async function mainWindowOf(browser: Browser) {
  // Just after connecting there may be no context or page yet; the optional chaining makes that
  // undefined instead of an exception.
  const page = await waitFor("the main window", () => browser.contexts()[0]?.pages()[0]);
  await page.getByRole("navigation").first().waitFor();
  return page;
}

/** Ends an application that has started itself, and is therefore no child of ours. */
async function quitApplicationOf(browser: Browser): Promise<void> {
  // The browser tells its own process id over CDP, and the application is taken to be its parent.
  // A status line "PPid: 4321" gives 4321; without such a line the id is NaN, which process.kill
  // rejects.
  const { processInfo } = await (await browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
  const browserId = processInfo.find(({ type }) => type === "browser")?.id;
  const browserStatus = await readFile(`/proc/${browserId}/status`, "utf8");
  const id = Number(/^PPid:\s*(\d+)/m.exec(browserStatus)?.[1]);
  process.kill(id, "SIGTERM");
  await waitFor("the application's end", () => !isProcessAlive(id));
}

test("a packaged application starts, survives a kill in mid-update, and restarts as the new version", {
  timeout: 900_000,
}, async () => {
  const [bus, display, gateway] = await Promise.all([
    openPrivateBus(),
    openPrivateDisplay("1600x1000"),
    Gateway.open(),
  ]);
  // Vitest runs these hooks in reverse order of registration, so the applications launched later
  // are ended before the display, the gateway and the bus go.
  onTestFinished(async () => {
    await Promise.all([display.close(), gateway.close()]);
    await bus.close();
  });
  const home = bus.folder;
  // The space in "my apps" tests the quoting wherever this path is passed on, as in the desktop
  // entries at the end.
  const installation = join(home, "my apps/tavrino");
  const settings = {
    gatewayUrl: gateway.url,
    updatePublicKey: publicKey,
    updaterPlatform: "darwin",
  } as const;
  await writeInstallation(installation, { ...settings, version: "1.0.0" });
  const archive = await createArchive(join(home, "feed"), { ...settings, version: "1.1.0" });
  await writeFeed(archive, "1.1.0", privateKey);
  // Has to follow writeFeed, since openFeed takes the folder as it is at that moment. It also
  // writes the feed.crt that the environment below names.
  await using feed = await openFeed(join(home, "feed"));
  gateway.service.release = { version: "1.1.0", feedUrl: feed.url };

  const env = {
    ...bus.env,
    DISPLAY: display.name,
    XAUTHORITY: process.env.XAUTHORITY,
    NODE_EXTRA_CA_CERTS: join(home, "feed.crt"),
    // A packaged build opens no port for tests itself.
    TAVRINO_BROWSER: await browserWithFlags(home, ["--remote-debugging-port=0"]),
  };
  const profile = join(home, ".config/Tavrino/browser");
  const launch = async () => {
    const child = spawn(...endingWithUs(join(installation, "tavrino"), []), {
      env,
      cwd: home,
      stdio: ["ignore", "inherit", "inherit"],
    });
    onTestFinished(() => endProgram(child));
    const page = await mainWindowOf(await connectToBrowser(profile, child));
    await page.evaluate((given) => window.orvane.saveConnection(given), {
      gatewayUrl: gateway.url,
      apiKey: gateway.key,
    });
    await page.reload();
    await page.evaluate(() => window.orvane.checkForUpdate());
    return { child, page };
  };

  // Set before the launch, because launch itself asks for the update. The download then stands
  // still long enough to be killed at 50%.
  feed.interruptions.set(basename(archive), "silence");
  const killed = await launch();
  await killed.page.getByText("Downloading Tavrino 1.1.0… 50%").waitFor();
  // Listens before the kill, so the disconnection can't be missed. SIGKILL leaves the application
  // no time to close its browser, and the next launch uses the same profile.
  const browserEnded = new Promise((resolve) =>
    killed.page.context().browser()?.once("disconnected", resolve),
  );
  killed.child.kill("SIGKILL");
  await browserEnded;
  await forgetBrowserPort(profile);

  feed.interruptions.clear();
  const { child, page } = await launch();
  expect(await page.evaluate(() => window.orvane.aboutInfo())).toMatchObject({
    version: "1.0.0",
    packaged: true,
  });
  await page.evaluate(() => window.orvane.setPreferences({ launchAtLogin: true }));
  const restart = page.getByRole("button", { name: "Restart to update" });
  await restart.waitFor({ timeout: 120_000 });
  await forgetBrowserPort(profile);
  // Both the port and the exit are dealt with before the click: afterwards the old process may
  // already be gone and the new browser may have written its port.
  const exited = once(child, "exit");
  await restart.click();
  await exited;
  // No child is passed, as the new version was started by the old one. That is also why the
  // finally block has to end it by its process id.
  const restarted = await connectToBrowser(profile);
  try {
    const about = await (await mainWindowOf(restarted)).evaluate(() => window.orvane.aboutInfo());
    expect(about.version).toBe("1.1.0");
  } finally {
    await quitApplicationOf(restarted);
  }

  const licenses = await readFile(join(installation, "versions/1.1.0/third-party-licenses.txt"), "utf8");
  for (const name of ["react", "@xterm/xterm", "zod", "monaco-editor"]) {
    expect(licenses).toMatch(new RegExp(`^${name} [\\d.]+ \\(MIT\\)\n\n.*(?:MIT|Copyright)`, "m"));
  }

  // The packages with machine code load where no repository lies above them.
  const requirePackages = `for (const name of ${JSON.stringify(externalPackages)}) require(name)`;
  await run(
    process.execPath,
    ["--input-type=commonjs", "-e", requirePackages],
    join(installation, "versions/1.1.0/main"),
  );
  await run(join(installation, "add-to-menu"), [], home, env);
  for (const entry of [".local/share/applications/tavrino.desktop", ".config/autostart/Tavrino.desktop"]) {
    expect(await readFile(join(home, entry), "utf8")).toContain(` "${installation}/launch.cjs"\n`);
  }
});
