/*
 * Sets up a real browser manager on a headless profile with a stubbed host, and returns short ways
 * for tests to drive it. Tool calls go through execute, which builds the tools anew, picks one by
 * name and runs it; call, open and screenshot build on that. The read method skips the tools and
 * evaluates directly in the active tab. All of them share one manager, so tabs opened by one call
 * are still there for the next.
 */
import { realpath } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ToolOutput } from "../../../../agent/tool.ts";
import type {
  ChromiumWebProfile,
  WebProfileOptions,
} from "../../../../desktop/chromium/web/chromium-web-profile.ts";
import { openHeadlessProfile } from "../../../../desktop/testing/headless-profile.ts";
import { isInside } from "../../../../shared/node/paths.ts";
import { type BrowserHost, BrowserManager } from "../browser-manager.ts";
import type { PageTiming } from "../page-operations.ts";
import { createWebTools } from "../tools/browser-tools.ts";

export type TestBrowser = ReturnType<typeof openTestBrowser>;

/**
 * Settings for a single call; without them it gets 30 seconds and no pauses.
 */
export interface CallOptions extends Partial<PageTiming> {
  readonly signal?: AbortSignal;
}

/**
 * The built-in browser with an agent's tools, without their fixed pauses. The folder's "project" is the only
 * known one, files named ".env" are private, and "bank.localhost" is blocked.
 */
export function openTestBrowser(
  folder: string,
  host: Partial<BrowserHost> = {},
  profileOptions: Partial<WebProfileOptions> = {},
) {
  // Only the path is formed here, so the caller has to create the folder.
  const project = join(folder, "project");
  // Stays undefined until the manager opens its profile, and so does the result of processId.
  let profile: ChromiumWebProfile | undefined;
  // The given host is spread last, so a test can replace any of these defaults.
  const manager = new BrowserManager({
    async openProfile(webHost) {
      profile = openHeadlessProfile(webHost, folder, profileOptions);
      return profile;
    },
    windows: () => [],
    zoom: () => 1,
    emit: () => {},
    blockedSites: () => ["bank.localhost"],
    // Links are resolved first, so one that leads out of the project is not known. If resolving
    // fails, for instance because the file doesn't exist, the path is compared as given.
    fileAccess: async (path) => ({
      isKnown: isInside(project, await realpath(path).catch(() => path)),
      isPrivate: basename(path) === ".env",
    }),
    openAddress: async () => {},
    pickFiles: async () => [],
    pickSavePath: async () => undefined,
    ...host,
  });

  const execute = async (
    name: string,
    input: object = {},
    options: CallOptions = {},
  ): Promise<ToolOutput> => {
    // The default signal belongs to a controller that nobody keeps, so it is never aborted.
    const { signal = new AbortController().signal, limitMs = 30_000, pauseFactor = 0 } = options;
    // Timing is handed over when the tools are made, which is why each call makes its own set.
    const tools = createWebTools({
      browser: manager,
      threadId: "thread",
      reveal() {},
      timing: { limitMs, pauseFactor },
    });
    const tool = tools.find((candidate) => candidate.name === `browser_${name}`);
    if (!tool) throw new Error(`There is no tool browser_${name}.`);
    return tool.execute(input, { sessionId: "session", toolCallId: "call", signal });
  };
  // Suits text results; a picture would be lost in the conversion, so screenshot uses execute
  // directly.
  const call = async (name: string, input?: object, options?: CallOptions) =>
    String(await execute(name, input, options));
  return {
    manager,
    folder,
    project,
    call,
    processId: () => profile?.processId,
    open: (url: string) => call("navigate", { url }),
    /** What an expression gives in the active tab, without any agent's doing. */
    async read(expression: string): Promise<unknown> {
      // The result arrives as JSON text, and undefined has to be passed on by itself because
      // JSON.parse would throw on it.
      const json = await manager.tab().page.evaluate(expression, 100_000);
      return json === undefined ? undefined : JSON.parse(json);
    },
    async screenshot(input?: object) {
      const [caption, image] = await execute("screenshot", input);
      // A plain text result would be destructured into its first two characters, which fail the
      // object tests and end in the error below.
      if (
        typeof caption !== "object" ||
        caption.type !== "text" ||
        typeof image !== "object" ||
        image.type !== "image"
      ) {
        throw new Error("The tool returned no picture.");
      }
      return { caption: caption.text, png: Buffer.from(image.data, "base64") };
    },
  };
}
