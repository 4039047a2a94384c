import { Emitter } from "../../shared/emitter.ts";
import type { HiddenPage } from "../computer-facilities.ts";
import type { BrowserProcess } from "./browser-process.ts";
import { ignoreRefusal } from "./devtools-pipe.ts";

/**
 * The type of such a target is "other", so that the shell neither attaches to it nor closes it. The browser
 * creates one only while it has a window, which may be hidden.
 */
export async function openHiddenPage({ pipe, ended }: BrowserProcess, html: string): Promise<HiddenPage> {
  const { browser } = pipe;
  const { browserContextId } = await browser.send("Target.createBrowserContext", { disposeOnDetach: true });
  const messages = new Emitter<[string]>();
  let close = () => {};
  const gone = new Promise<void>((resolve) => {
    close = () => resolve();
  });
  void ended.then(close);
  let targetId: string | undefined;
  void gone.then(async () => {
    messages.clear();
    // A context that is disposed of while it has a page crashes all of Chromium 150 a minute later.
    if (targetId) await browser.send("Target.closeTarget", { targetId }).catch(ignoreRefusal);
    browser.post("Target.disposeBrowserContext", { browserContextId });
  });

  const load = async () => {
    const target = { url: "about:blank", browserContextId, hidden: true, background: true };
    ({ targetId } = await browser.send("Target.createTarget", target));
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
    const session = pipe.session(sessionId);
    session.on("Target.detachedFromTarget", close);
    session.on("Inspector.targetCrashed", close);
    session.on("Runtime.bindingCalled", ({ payload }) => messages.emit(payload));
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: "sendToHost" }),
    ]);
    const isLoaded = new Promise((resolve) =>
      session.on("Page.frameNavigated", ({ frame }) => {
        if (frame.url.startsWith("data:")) session.on("Page.loadEventFired", resolve);
      }),
    );
    await session.send("Page.navigate", { url: `data:text/html;charset=utf-8,${encodeURIComponent(html)}` });
    await isLoaded;
    return session;
  };
  try {
    // Commands for a page that has crashed are never answered.
    const session = await Promise.race([load(), gone]);
    if (!session) throw new Error("The hidden page ended while it was loading");
    return {
      run: (expression) => session.post("Runtime.evaluate", { expression }),
      onMessage: messages.subscribe,
      gone,
      close,
    };
  } catch (error) {
    close();
    throw error;
  }
}
