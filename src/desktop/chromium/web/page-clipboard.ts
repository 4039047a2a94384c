import type { Protocol } from "devtools-protocol";
import { type DevToolsSession, sentAsBytes } from "../devtools-pipe.ts";
import { describeException } from "./page-frames.ts";

/** A reserved domain, which is served only to our hidden page. */
const origin = "https://clipboard.invalid";

/**
 * The headless browser has a clipboard of its own, which is not the desktop's. A hidden page reads and writes
 * it. The person's text stays on it only for the moment of a copy or paste, so that a program that sends keys
 * to a page can't paste it.
 */
export class PageClipboard {
  private readonly browser: DevToolsSession;
  private readonly openHelper: () => Promise<DevToolsSession>;
  private helper: Promise<DevToolsSession> | undefined;
  private helperId: string | undefined;

  constructor(browser: DevToolsSession, openHelper: () => Promise<DevToolsSession>) {
    this.browser = browser;
    this.openHelper = openHelper;
  }

  /** Returns the text and empties the clipboard. */
  async take(): Promise<string> {
    const text = String(await this.run("navigator.clipboard.readText()"));
    if (text !== "") await this.write("");
    return text;
  }

  async lend(text: string, paste: () => Promise<unknown>): Promise<void> {
    await this.write(text);
    try {
      await paste();
    } finally {
      await this.write("");
    }
  }

  /** The hidden page, which is opened at its first use. */
  session(): Promise<DevToolsSession> {
    this.helper ??= this.open().catch((error: unknown) => {
      this.helper = undefined;
      throw error;
    });
    return this.helper;
  }

  /** Returns whether the request was the hidden page's. */
  answerRequest({ requestId, frameId }: Protocol.Fetch.RequestPausedEvent): boolean {
    if (frameId !== this.helperId) return false;
    this.browser.post("Fetch.fulfillRequest", {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: "content-type", value: "text/html" }],
      body: sentAsBytes(Buffer.from("<!doctype html>")),
    });
    return true;
  }

  private async write(text: string): Promise<void> {
    await this.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
  }

  private async run(expression: string): Promise<unknown> {
    const session = await this.session();
    const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", options);
    if (exceptionDetails) throw new Error(describeException(exceptionDetails));
    return result.value;
  }

  private async open(): Promise<DevToolsSession> {
    const session = await this.openHelper();
    session.on("Inspector.targetCrashed", () => {
      this.helper = undefined;
      session.post("Page.close");
    });
    session.post("Runtime.runIfWaitingForDebugger");
    // Awaited: still pending during a navigation, this command crashes the page in Chromium 150.
    await session.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    this.helperId = (await session.send("Target.getTargetInfo")).targetInfo.targetId;
    await this.browser.send("Browser.grantPermissions", {
      origin,
      permissions: ["clipboardReadWrite", "clipboardSanitizedWrite"],
    });
    await session.send("Page.navigate", { url: `${origin}/` });
    return session;
  }
}
