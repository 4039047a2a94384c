/*
 * Performs the steps of a tool call in a tab: it navigates, clicks, types, reads and takes
 * screenshots. Page scripts go through run, which writes the script as text and hands it to use;
 * use checks the shown address before and after the work and puts a time limit on it. Input and
 * changes go through act, which adds guarded inside use. Navigation goes through leave, which
 * checks no address, so callers must have the target checked first. After actions, pause and
 * settle give the page time to react and load before the next step looks at it.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { Modifier, MouseButton, Point, Screenshot, Size } from "../../../desktop/web-pages.ts";
import { defaultPageSize } from "../../../desktop/web-pages.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { normalizeAddress } from "./addresses.ts";
import { type BrowserManager, loadPage } from "./browser-manager.ts";
import type { BrowserTab } from "./browser-tab.ts";
import { hiddenText } from "./model-texts.ts";
import {
  type ElementLocation,
  type FocusedFieldInfo,
  findElement,
  findFocusedField,
  type PageElementInfo,
} from "./page-scripts/find-element.ts";
import * as actions from "./page-scripts/page-actions.ts";
import { type PageSnapshot, takeSnapshot } from "./page-scripts/take-snapshot.ts";
import { maskSecrets, readSecrets } from "./page-scripts/typed-fields.ts";
import { type PageScript, writeScript } from "./page-scripts/write-script.ts";
import {
  type EmulatedViewport,
  minViewportSide,
  mobileUserAgent,
  resolveViewport,
  type ViewportRequest,
} from "./viewport.ts";
import { loadingEnded, withinLimits } from "./wait-for-page.ts";

export interface PageTiming {
  /** How long a page may take to answer. */
  readonly limitMs: number;
  /** Multiplies the fixed pauses after an action, which let the page react. */
  readonly pauseFactor: number;
}

/**
 * With these numbers a step may take 30 seconds, and settle waits at most 15 for loading, as it
 * takes half the limit. A pauseFactor of 0 leaves the pauses out.
 */
export const usualTiming: PageTiming = { limitMs: 30_000, pauseFactor: 1 };

/**
 * Also the basis for converting points in target, so screenshots and clicks must go by the same
 * number.
 */
const maxScreenshotWidth = 1_600;
const maxTextLength = 20_000;
/** Anything shorter would be found all over a page. */
const minHiddenLength = 4;

/**
 * Keys are in lower case because press looks names up that way.
 */
const modifierNames = new Map<string, Modifier>([
  ["shift", "shift"],
  ["ctrl", "control"],
  ["control", "control"],
  ["alt", "alt"],
  ["option", "alt"],
  ["meta", "meta"],
  ["cmd", "meta"],
  ["command", "meta"],
]);

/** What one tool call does in one tab. Every step that reads or acts refuses a page that agents may not use. */
export class PageOperations {
  readonly tab: BrowserTab;
  private readonly browser: BrowserManager;
  private readonly signal: AbortSignal;
  private readonly timing: PageTiming;

  constructor(browser: BrowserManager, tab: BrowserTab, signal: AbortSignal, timing: PageTiming) {
    this.browser = browser;
    this.tab = tab;
    this.signal = signal;
    this.timing = timing;
  }

  async assertAllowed(): Promise<void> {
    throwIf(await this.browser.rules.shownPageRefusal(this.tab.page.address));
  }

  /** Returns whether there is another page now: an address may also lead to a download. */
  async navigate(text: string): Promise<boolean> {
    const address = normalizeAddress(text);
    if ("error" in address) throw new Error(address.error);
    // The check has to come before leave, which would load a refused address without asking.
    throwIf(await this.browser.rules.agentRefusal(address.url));
    const former = this.tab.page.address;
    const hasBegun = await this.leave(() => loadPage(this.tab, address.url));
    await this.settle(12_000);
    // A changed address counts too, for instance when the page moved on while settle was waiting.
    return hasBegun || this.tab.page.address !== former;
  }

  async move(command: "back" | "forward" | "reload"): Promise<void> {
    const { page } = this.tab;
    const step = command === "back" ? -1 : 1;
    // The history entry is looked up first, so that its address can be checked before the page
    // moves there.
    const address = command === "reload" ? page.address : page.historyAddress(step);
    if (address === undefined)
      throw new Error(`${command === "back" ? "Geri" : "İleri"} gidilecek sayfa yok.`);
    throwIf(await this.browser.rules.agentRefusal(address));
    await this.leave(() => (command === "reload" ? page.reload() : page.go(step)));
    await this.pause(500);
  }

  /** Returns null for the panel's own size. */
  async setViewport(request: ViewportRequest): Promise<EmulatedViewport | null> {
    const { tab } = this;
    const { page } = tab;
    // A panel whose shorter side is below the minimum is no useful limit, so the default size
    // stands in for it.
    const limit =
      Math.min(page.size.width, page.size.height) >= minViewportSide ? page.size : defaultPageSize;
    const viewport = resolveViewport(request, limit);
    if (viewport && "error" in viewport) throw new Error(viewport.error);
    // Nothing is emulated and nothing was asked for: returning here spares the page a reload.
    if (!viewport && !tab.viewport) return null;
    const device = viewport && { ...sizeOf(viewport), ...(viewport.mobile && { mobileUserAgent }) };
    // The tab's viewport and the emulation change in one step, because size, and with it the
    // conversion of points, reads the tab's value.
    await this.act(() => {
      tab.viewport = viewport ?? undefined;
      return page.emulate(device ?? undefined);
    });
    // So that the site serves its layout for the new size and user agent.
    if (/^(?:https?|file):/.test(page.address)) {
      // The act above has already checked this page's address, which leave would not do.
      await this.leave(() => page.reload());
      await this.pause(150);
      await this.settle(10_000);
    }
    return viewport;
  }

  async snapshot(full = false): Promise<PageSnapshot> {
    await this.settle(6_000);
    return this.run(takeSnapshot, { full, limit: full ? 600 : 250 });
  }

  hasCaptcha(): Promise<boolean> {
    return this.run(actions.hasCaptcha, undefined);
  }

  focused(): Promise<FocusedFieldInfo> {
    return this.run(findFocusedField, undefined);
  }

  /** Scrolls an element with a ref into view. A point is one of the screenshot. */
  async target(location: ElementLocation): Promise<PageElementInfo> {
    const isRef = "ref" in location;
    // A page 2,000 wide is shown 1,600 wide, so the factor is 1.25 and x = 800 in the screenshot
    // is x = 1,000 in the page. At 1,200 the factor stays 1, as the screenshot is not narrower
    // than the page.
    const factor = Math.max(1, this.size.width / maxScreenshotWidth);
    const inView = isRef ? location : { x: location.x * factor, y: location.y * factor };
    const element = await this.run(findElement, inView);
    if (!element) {
      throw new Error(
        isRef
          ? `"${location.ref}" bulunamadı. Sayfa değişmiş olabilir; browser_snapshot ile güncel listeyi alın.`
          : "Bu koordinatta öğe yok.",
      );
    }
    // The script scrolls only for a ref; a point leaves the page where it is and needs no pause.
    if (isRef) await this.pause(120);
    return element;
  }

  async click(point: Point, button: MouseButton = "left", count = 1): Promise<void> {
    await this.act(() => this.tab.page.click(point, button, count));
    await this.pause(150);
    // A click may start a navigation, so the next step waits until loading has ended or the time
    // is up.
    await this.settle(8_000);
  }

  async hover(point: Point): Promise<void> {
    await this.act(() => this.tab.page.hover(point));
    await this.pause(250);
  }

  selectContent(ref: string): Promise<void> {
    return this.run(actions.selectContent, ref);
  }

  moveCaretToEnd(ref: string): Promise<void> {
    return this.run(actions.moveCaretToEnd, ref);
  }

  focusField(ref: string): Promise<boolean> {
    return this.run(actions.focusField, ref);
  }

  /** What a field shows, shortened; undefined when that is not for agents. */
  async readField(ref: string, isDrawnOver: boolean): Promise<string | undefined> {
    const text = await this.run(actions.readField, { ref, isDrawnOver });
    return text === undefined ? undefined : this.hideSecrets(text);
  }

  /** Code editors keep their text to themselves, but act on the usual keys. */
  pressInEditor(purpose: "select-all" | "move-to-end"): Promise<void> {
    // Select-all is Meta+A on macOS and Control+A elsewhere; the end of the text is Meta+ArrowDown
    // or Control+End.
    const isMac = process.platform === "darwin";
    const key = purpose === "select-all" ? "A" : isMac ? "ArrowDown" : "End";
    return this.act(() => this.tab.page.press(key, [isMac ? "meta" : "control"]));
  }

  deleteSelection(): Promise<void> {
    return this.act(() => this.tab.page.press("Backspace", []));
  }

  async insertText(text: string): Promise<void> {
    await this.act(() => this.tab.page.insertText(text));
    await this.pause(80);
  }

  /** Takes a combination such as "Shift+Tab". */
  async press(combination: string): Promise<void> {
    const parts = combination
      .split("+")
      .map((part) => part.trim())
      .filter(Boolean);
    // The last part is the key and the ones before it are modifiers: "Shift+Tab" leaves "Tab" here
    // and "Shift" in parts.
    const key = parts.pop();
    if (key === undefined) throw new Error("Tuş belirtilmedi.");
    // A name that the map lacks adds no modifier; the key is pressed with the others.
    const modifiers = parts.flatMap((part) => modifierNames.get(part.toLowerCase()) ?? []);
    await this.act(() => this.tab.page.press(key, modifiers));
    await this.pause(120);
    await this.settle(8_000);
  }

  /** Returns the text of the chosen option. */
  async select(ref: string, option: string): Promise<string> {
    // The script runs through run inside act: run alone would leave out the steps in guarded.
    const result = await this.act(() => this.run(actions.selectOption, { ref, option }));
    if ("error" in result) throw new Error(result.error);
    return result.text;
  }

  /** Returns whether the input took the value. */
  setValue(ref: string, value: string): Promise<boolean> {
    return this.act(() => this.run(actions.setValue, { ref, value }));
  }

  async scroll(dx: number, dy: number, point?: Point): Promise<actions.PageScrollResult> {
    // Without a point, the middle of the page decides what scrolls: 640, 360 at a size of 1,280 by
    // 720.
    const { x, y } = point ?? { x: Math.round(this.size.width / 2), y: Math.round(this.size.height / 2) };
    const result = await this.run(actions.scrollAtPoint, { x, y, dx, dy });
    await this.pause(250);
    return result;
  }

  async text(ref: string | undefined): Promise<actions.ReadTextResult> {
    // The text is cut at the maximum, but the length in the result is that of the whole, so a
    // caller can tell that some is left out.
    const result = await this.run(actions.readText, { ref, max: maxTextLength });
    if (!result) throw new Error("Öğe bulunamadı.");
    return result;
  }

  async screenshot(): Promise<Screenshot> {
    const { page } = this.tab;
    await this.settle(6_000);
    // Without a hand-over there is no typing to hide, and the two masking scripts are spared.
    if (this.browser.handOvers.periods.length === 0)
      return this.use(() => page.screenshot(maxScreenshotWidth));
    const mask = (isMasked: boolean) => page.runInEveryFrame(this.write(maskSecrets, isMasked));
    // Masking, picture and unmasking form one piece of work, so the address checks surround all
    // three.
    return this.use(async () => {
      try {
        await mask(true);
        return await page.screenshot(maxScreenshotWidth);
      } finally {
        // Runs after a failed screenshot too, or the person would go on seeing masked fields.
        await mask(false);
      }
    });
  }

  evaluate(code: string): Promise<string | undefined> {
    return this.act(() => this.tab.page.evaluate(code, maxTextLength));
  }

  /** Removes from a text of the page what the person has typed into the page's fields during a hand-over. */
  async hideSecrets(text: string): Promise<string> {
    const { page } = this.tab;
    if (this.browser.handOvers.periods.length === 0 || page.hasFailed) return text;
    const inFrames = await this.use(() => page.runInEveryFrame(this.write(readSecrets, undefined)));
    // Each frame gives its own list, and flat joins them. A secret of three characters stays in
    // the text, one of four is removed.
    const secrets = (inFrames as string[][]).flat().filter(({ length }) => length >= minHiddenLength);
    // Text that has been through JSON holds a quote or backslash in its escaped form, so both
    // spellings are replaced. The slice takes off the quotes that stringify puts around the
    // secret.
    return secrets
      .flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)])
      .reduce((rest, secret) => rest.replaceAll(secret, hiddenText), text);
  }

  /** Returns whether the text appeared in time. */
  async waitForText(text: string, limitMs: number): Promise<boolean> {
    // The deadline is compared after a look at the page, so even a limit of 0 looks once.
    const deadline = Date.now() + limitMs;
    for (;;) {
      await this.assertAllowed();
      // While the page is being replaced, or shows an error, the text is not there.
      const shown = this.tab.page.run(this.write(actions.showsText, text)).catch(() => false);
      // The catch covers a failure of the script alone; an error from limited itself still ends
      // the waiting.
      if (await this.limited(() => shown)) return true;
      if (Date.now() >= deadline) return false;
      // An abort rejects this wait, which ends the loop.
      await wait(400, undefined, { signal: this.signal });
    }
  }

  /**
   * An emulated size goes before the panel's, since that is what the page is laid out for.
   */
  private get size(): Size {
    return this.tab.viewport ?? this.tab.page.size;
  }

  private write<Input>(script: PageScript<Input, unknown>, input: Input): string {
    // The periods go along with each script, because holdsSecret in the page compares typing times
    // with them.
    return writeScript(script, input, this.browser.handOvers.periods);
  }

  private run<Input, Result>(script: PageScript<Input, Result>, input: Input): Promise<Result> {
    // The script travels as text, so the result's type rests on the script's signature and is not
    // checked here.
    return this.use(() => this.tab.page.run(this.write(script, input))) as Promise<Result>;
  }

  private act<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.use(() => this.guarded(work));
  }

  /** From here on the blocked sites bind the page. */
  private async guarded<Result>(work: () => Promise<Result>): Promise<Result> {
    this.tab.touch();
    await this.browser.removeBlockedWorkers();
    // The signal may have been aborted during the removal; this is the last chance to stop before
    // the page is changed.
    this.signal.throwIfAborted();
    return work();
  }

  private async use<Result>(work: () => Promise<Result>): Promise<Result> {
    const { tab } = this;
    await this.assertAllowed();
    const result = await this.limited(work).catch((error: unknown) => {
      // A closed tab is reported first, whatever error the work ended with.
      if (tab.page.isClosed) throw new Error(translate("core.browser.tabClosed"));
      // After an abort the original error goes on, so that a cancelled call does not look like a
      // page that failed to load.
      const isPagesFault = tab.page.hasFailed && !this.signal.aborted;
      throw isPagesFault ? new Error(tab.error ?? translate("core.browser.pageLoadFailed")) : error;
    });
    // The work may have waited for a navigation, and then have seen another page.
    await this.assertAllowed();
    return result;
  }

  /** Leaving a page is always possible, also when it is refused to agents or asks a question. */
  private async leave<Result>(work: () => Promise<Result>): Promise<Result> {
    await this.tab.page.release();
    return this.limited(() => this.guarded(work));
  }

  private limited<Result>(work: () => Promise<Result>): Promise<Result> {
    return withinLimits(this.tab, this.signal, this.timing.limitMs, work);
  }

  private async settle(limitMs: number): Promise<void> {
    const { page } = this.tab;
    if (page.isClosed) return;
    // Loading gets at most half of what limited allows for the same step: with a limit of 10
    // seconds, a wish for 8 becomes 5.
    await this.limited(() => loadingEnded(page, Math.min(limitMs, this.timing.limitMs / 2)));
    await this.pause(350);
  }

  private async pause(durationMs: number): Promise<void> {
    const pauseMs = durationMs * this.timing.pauseFactor;
    if (pauseMs > 0) await wait(pauseMs, undefined, { signal: this.signal });
  }
}

/**
 * Copies just the two sides, so that other properties of a viewport don't get into the device
 * description.
 */
const sizeOf = ({ width, height }: Size): Size => ({ width, height });

function throwIf(refusal: string | undefined): void {
  // Undefined means allowed; any string is a refusal and becomes the error's message.
  if (refusal !== undefined) throw new Error(refusal);
}
