/*
 * Opens developer tools for a page as a second page, shown through a web view in a dialog window.
 * The lifetimes are tied together: when either page closes or crashes the window is destroyed, and
 * when the window closes the tools page is closed. The window's own document is nearly empty. Its
 * script reports the window's size, and each report resizes the tools page and shows it over the
 * whole area.
 */
import { isRecord } from "../../../../shared/is-record.ts";
import type { PageHost } from "../../../desktop.ts";
import type { ChromiumShell } from "../../chromium-shell.ts";
import type { ChromiumWindow } from "../../chromium-window.ts";
import type { ChromiumWebPage } from "../chromium-web-page.ts";
import { type ViewServices, WebView } from "./web-view.ts";

const reportSize = `
  const report = () => transport.send("size", [{ width: innerWidth, height: innerHeight }]);
  addEventListener("load", report);
  addEventListener("resize", report);
`;

/** The developer tools are a page of the headless browser too. Each is shown in an empty window of its own. */
export class DeveloperTools {
  private readonly shell: Pick<ChromiumShell, "createDialog">;
  private readonly services: ViewServices;
  private readonly createPage: () => ChromiumWebPage;
  private readonly opened = new Map<ChromiumWebPage, ChromiumWindow>();

  constructor(shell: DeveloperTools["shell"], services: ViewServices, createPage: () => ChromiumWebPage) {
    this.shell = shell;
    // This window has no menu, so all keys are the tools' own.
    this.services = { ...services, isMenuKey: () => false };
    this.createPage = createPage;
  }

  async open(inspected: ChromiumWebPage): Promise<void> {
    const { browser, target } = await inspected.connect();
    // Nothing is awaited between this lookup and `opened.set`, so two quick calls for one page
    // can't both create a window.
    const known = this.opened.get(inspected);
    if (known) return known.focus();

    const tools = this.createPage();
    // The host gets `window` as a function because the constant has no value until `createDialog`
    // returns.
    const window = this.shell.createDialog(
      {
        title: `DevTools – ${inspected.title || inspected.address}`,
        width: 1000,
        height: 700,
        minWidth: 400,
        minHeight: 300,
        background: "#ffffff",
        address: "shell-dialog://developer-tools/",
      },
      this.hostFor(tools, () => window),
    );
    this.opened.set(inspected, window);
    for (const page of [inspected, tools]) {
      const unsubscribe = page.onEvent(
        ({ kind }) => (kind === "closed" || kind === "crashed") && window.destroy(),
      );
      window.on("closed", unsubscribe);
    }
    let isDismissed = false;
    window.on("closed", () => {
      // Decided before `tools.close()`, which would blur the difference: true means that the
      // window went while the tools still worked, so a failure of the pending load is expected.
      isDismissed = !tools.isClosed && !tools.hasFailed;
      this.opened.delete(inspected);
      tools.close();
    });
    try {
      await browser.openDeveloperTools(target, tools);
      window.focus();
    } catch (error) {
      // Closing the window while the tools load is no failure.
      if (isDismissed) return;
      window.destroy();
      throw error;
    }
  }

  private hostFor(tools: ChromiumWebPage, window: () => ChromiumWindow): PageHost {
    let view: WebView | undefined;
    return {
      serve: async ({ address }) => ({
        status: new URL(address).pathname === "/" ? 200 : 404,
        headers: { "content-type": "text/html; charset=utf-8" },
        body: Buffer.from("<!doctype html><style>shell-web-view { border-radius: 0 }</style><body></body>"),
      }),
      answer: async () => undefined,
      receive: ({ args: [size] }) => {
        // Looked up for each report, as the window may have no page or a different one by now.
        const { page } = window();
        if (!page || !isRecord(size)) return;
        const area = { x: 0, y: 0, width: Number(size.width), height: Number(size.height) };
        // The view is reused as long as it is in the window's current page, and otherwise
        // replaced.
        if (!view?.isIn(page)) view = new WebView(page, this.services);
        tools.resize(area);
        view.show({ page: tools, area, zoom: 1 });
      },
      bridgeScript: reportSize,
      grantedPermissions: [],
    };
  }
}
