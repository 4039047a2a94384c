import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { toWebAddress } from "../../src/desktop/chromium/app-address.ts";
import { ensureBuilt } from "../../tools/build.ts";
import { connectBrowser } from "./connect-browser.ts";
import { endingWithUs } from "./ending-with-us.ts";
import { openPrivateBus, type PrivateBus } from "./private-bus.ts";
import { openPrivateDisplay, type PrivateDisplay } from "./private-display.ts";
import { startKeyring } from "./start-keyring.ts";
import { waitFor } from "./wait-for.ts";

const pictures = join(import.meta.dirname, "../../pictures");
const pages = toWebAddress("orvane-app://renderer/");

/** The TypeScript loader wraps functions in calls of "__name", including those that are sent to a page. */
const nameHelper = "globalThis.__name = (value) => value";

/** The built application, with a home folder, a display and desktop services of its own. */
export class Application {
  /** Kept when the application is restarted or killed. */
  readonly dataFolder: string;
  /** Further environment variables for its next start. */
  readonly env: NodeJS.ProcessEnv = {};
  /** When its process was last started, in epoch milliseconds. */
  startedAt = 0;
  private readonly command: readonly string[];
  private readonly display: PrivateDisplay;
  /** Where its desktop's services are. */
  readonly bus: PrivateBus;
  private readonly pickFilePath: string;
  private child: ChildProcess | undefined;
  private browser: Browser | undefined;
  private openedCount = 0;
  private mainPage: Page | undefined;

  /** Stack traces use source maps, which costs 100 ms unless the flags are left out. */
  static async start(
    nodeFlags: readonly string[] = ["--enable-source-maps"],
    openDisplay: () => Promise<PrivateDisplay> = () => openPrivateDisplay("1600x1000"),
  ): Promise<Application> {
    const build = await ensureBuilt();
    const [display, bus] = await Promise.all([openDisplay(), openPrivateBus()]);
    const application = new Application([...nodeFlags, build.main], display, bus);
    try {
      await startKeyring(bus, "password");
      // Without a name git makes no commits.
      await writeFile(
        join(bus.folder, ".gitconfig"),
        "[user]\n\tname = Ada Lovelace\n\temail = ada@example.com\n",
      );
      await application.standInForBrowser();
      await application.launch();
      return application;
    } catch (error) {
      await application.close();
      throw error;
    }
  }

  private constructor(command: readonly string[], display: PrivateDisplay, bus: PrivateBus) {
    this.command = command;
    this.display = display;
    this.bus = bus;
    this.dataFolder = join(bus.folder, "data");
    this.pickFilePath = join(bus.folder, "picked-path");
  }

  get processId(): number {
    return this.child?.pid ?? 0;
  }

  /** Such as ":101", for further programs beside the application. */
  get displayName(): string {
    return this.display.name;
  }

  /** The main window. */
  get page(): Page {
    if (!this.mainPage) throw new Error("The application does not run.");
    return this.mainPage;
  }

  /** The application's own windows, the oldest first. */
  windows(): Page[] {
    return this.allPages().filter((page) => page.url().startsWith(this.env.TAVRINO_PAGE_SERVER ?? pages));
  }

  /** Answers the next file dialogs with this path, without showing them. */
  async pickFile(path: string): Promise<void> {
    await writeFile(this.pickFilePath, path);
  }

  /** Waits for the next address that the application opens in the person's browser. */
  async openedAddress(): Promise<string> {
    const address = await waitFor("an address for the browser", async () => {
      const addresses = await readFile(this.openedPath, "utf8").catch(() => "");
      return addresses.split("\n")[this.openedCount];
    });
    this.openedCount++;
    return address;
  }

  /** Waits for a message box or file dialog that has this button. */
  dialogWith(buttonText: string): Promise<Page> {
    return waitFor(`a dialog with the button "${buttonText}"`, async () => {
      const own = this.windows();
      for (const page of this.allPages().filter((page) => !own.includes(page))) {
        if (await page.getByRole("button", { name: buttonText, exact: true }).count()) return page;
      }
      return undefined;
    });
  }

  /** Waits for a message box and presses one of its buttons. */
  async answerDialog(buttonText: string): Promise<void> {
    const button = (await this.dialogWith(buttonText)).getByRole("button", { name: buttonText, exact: true });
    await button.click().catch((error: unknown) => {
      // The box may close before the browser has acknowledged the click.
      if (!button.page().isClosed()) throw error;
    });
  }

  /**
   * Quits, and starts again. A benchmark can pass `started` to delay our connection until start-up is over.
   */
  async restart(started?: () => Promise<unknown>): Promise<void> {
    await this.end("SIGTERM");
    await this.launch(started);
  }

  /** Ends the main process at once, as a crash would. `restart` brings it back. */
  async kill(): Promise<void> {
    await this.end("SIGKILL");
  }

  /** Settles when the person has quit, or closed the last window. */
  async hasEnded(): Promise<void> {
    if (this.child?.exitCode === null) await once(this.child, "exit");
  }

  async close(): Promise<void> {
    await this.end("SIGTERM");
    await Promise.all([this.display.close(), this.bus.close()]);
  }

  /** Saves a screenshot of each window, and returns the paths. */
  async savePictures(name: string): Promise<readonly string[]> {
    await mkdir(pictures, { recursive: true });
    const save = async (page: Page, index: number) => {
      const path = join(pictures, `${name.replaceAll(/[^\w-]+/g, "-")}-${index + 1}.png`);
      await page.screenshot({ path });
      return path;
    };
    return Promise.all(this.allPages().map(save));
  }

  private get openedPath(): string {
    return join(this.bus.folder, "opened-addresses");
  }

  /** Records web addresses instead of opening them. */
  private async standInForBrowser(): Promise<void> {
    const programs = join(this.bus.folder, "programs");
    await mkdir(programs);
    const script = `#!/bin/sh\nprintf '%s\\n' "$1" >> '${this.openedPath}'\n`;
    await writeFile(join(programs, "xdg-open"), script, { mode: 0o755 });
  }

  private async launch(started?: () => Promise<unknown>): Promise<void> {
    const env = {
      ...this.bus.env,
      PATH: `${join(this.bus.folder, "programs")}:${this.bus.env.PATH}`,
      DISPLAY: this.display.name,
      XAUTHORITY: process.env.XAUTHORITY,
      TAVRINO_USER_DATA: this.dataFolder,
      TAVRINO_TEST_PICK_FILE: this.pickFilePath,
      TAVRINO_TEST_PORT: "1",
      ...this.env,
    };
    const start = () => {
      this.startedAt = Date.now();
      this.child = spawn(...endingWithUs(process.execPath, this.command), {
        env,
        stdio: ["ignore", "inherit", "inherit"],
      });
      return this.child;
    };
    this.browser = await connectBrowser(join(this.dataFolder, "browser"), start, started);
    this.mainPage = await waitFor("the main window", () => this.windows()[0]);
    await this.mainPage.context().addInitScript(nameHelper);
    await this.mainPage.evaluate(nameHelper);
  }

  private async end(signal: "SIGTERM" | "SIGKILL"): Promise<void> {
    const { child, browser } = this;
    this.child = undefined;
    this.browser = undefined;
    this.mainPage = undefined;
    if (child && child.exitCode === null && child.signalCode === null) {
      const exit = once(child, "exit");
      child.kill(signal);
      await exit;
    }
    await browser?.close();
  }

  private allPages(): Page[] {
    return this.browser?.contexts().flatMap((context) => context.pages()) ?? [];
  }
}
