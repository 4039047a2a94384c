import type { ToolOutput } from "../../../../agent/tool.ts";
import { errorMessage } from "../../../../shared/errors.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import type { BrowserManager } from "../browser-manager.ts";
import type { BrowserTab } from "../browser-tab.ts";
import { captchaSnapshotWarning } from "../model-texts.ts";
import { PageOperations, type PageTiming, usualTiming } from "../page-operations.ts";
import type { PageSnapshot } from "../page-scripts/take-snapshot.ts";
import { clipText } from "./tool-inputs.ts";

export interface BrowserToolOptions {
  readonly browser: BrowserManager;
  /** The thread whose agent gets the tools. */
  readonly threadId: string;
  /** Asks the windows to show the browser panel. */
  reveal(): void;
  readonly timing?: PageTiming;
}

export interface BrowserToolDefinition {
  readonly name: string;
  readonly description: string;
  readonly properties: Readonly<Record<string, unknown>>;
  readonly required?: readonly string[];
  run(input: Readonly<Record<string, unknown>>, call: BrowserCall): Promise<ToolOutput>;
}

/** Names the text that the call's card in the conversation shows while it runs. */
type BrowserAction =
  | "Click"
  | "Evaluate"
  | "Hover"
  | "Navigate"
  | "PressKey"
  | "ReadText"
  | "Screenshot"
  | "Scroll"
  | "Select"
  | "Snapshot"
  | "Tab"
  | "Type"
  | "Viewport"
  | "Wait";

/** One call of a browser tool. It fixes its tab once, whichever tab becomes the active one meanwhile. */
export class BrowserCall {
  readonly browser: BrowserManager;
  /** Undefined when the model named no tab. */
  readonly tabId: string | undefined;
  readonly signal: AbortSignal;
  private readonly options: BrowserToolOptions;
  private readonly earlierTabs: readonly BrowserTab[];
  private operations: PageOperations | undefined;

  constructor(options: BrowserToolOptions, tabId: unknown, signal: AbortSignal) {
    this.options = options;
    this.browser = options.browser;
    this.tabId = clipText(tabId) || undefined;
    this.signal = signal;
    this.earlierTabs = options.browser.tabs;
  }

  /** Throws when there is no such tab. */
  get page(): PageOperations {
    this.operations ??= this.operationsFor(this.browser.tab(this.tabId));
    return this.operations;
  }

  /** The rest of the call works in the new tab. */
  async openTab(): Promise<void> {
    this.operations = this.operationsFor(await this.browser.newTab());
  }

  /** Tells the person what the agent is doing. */
  mark(action: BrowserAction, detail?: string): void {
    const label = translate(`panel.thread.tool.browser${action}Active`);
    this.browser.markAgent(this.options.threadId, detail ? `${label}: ${detail}` : label);
    this.options.reveal();
  }

  /** What most actions return: what was done, and the page afterwards. */
  async report(actionLine: string, withSnapshot = true): Promise<string> {
    let page = this.pageToReport();
    // The action itself has succeeded, so a failure to read the page only takes the snapshot's place.
    const read = async () =>
      withSnapshot ? page?.snapshot().then(describeSnapshot, this.describeFailure) : undefined;
    let snapshot = await read();
    if (this.pageToReport()?.tab !== page?.tab) {
      page = this.pageToReport();
      snapshot = await read();
    }
    if (!page) return actionLine;
    const { title, url, error } = page.tab.info;
    const refusal = await this.browser.rules.shownPageRefusal(url);
    if (refusal !== undefined) return joinLines(actionLine, `Hata: ${refusal}`);
    const errorLine = error && `Hata: ${error}`;
    return joinLines(
      actionLine,
      `Sayfa: ${title} — ${url}`,
      errorLine,
      snapshot === errorLine ? "" : snapshot,
    );
  }

  /** What the page has set off outside itself, such as an alert or a download. */
  async takeNotes(): Promise<string> {
    const page = this.operations && this.pageToReport();
    if (!page) return "";
    const own = this.page.tab;
    const notes = this.browser.tabs
      .filter((tab) => tab === page.tab || tab === own || tab.openerId === own.id)
      .flatMap((tab) => tab.takeNotes());
    return notes.length === 0 ? "" : page.hideSecrets(notes.join("\n")).catch(this.describeFailure);
  }

  private readonly describeFailure = (error: unknown): string => {
    this.signal.throwIfAborted();
    return `Hata: ${errorMessage(error)}`;
  };

  /** Without a tab id the next call goes to the active tab, so the model must see a pop-up that its action opened. */
  private pageToReport(): PageOperations | undefined {
    const { tab } = this.page;
    const active = this.browser.activeTab;
    const isNewPopUp = active?.openerId === tab.id && !this.earlierTabs.includes(active);
    if (tab.page.isClosed || (isNewPopUp && this.tabId === undefined))
      return active && this.operationsFor(active);
    return this.page;
  }

  private operationsFor(tab: BrowserTab): PageOperations {
    return new PageOperations(this.browser, tab, this.signal, this.options.timing ?? usualTiming);
  }
}

export const joinLines = (...lines: readonly (string | false | undefined)[]): string =>
  lines.filter(Boolean).join("\n");

export const snapshotLines = ({ captcha, text }: PageSnapshot): string =>
  joinLines(captcha && `⚠ ${captchaSnapshotWarning}`, text || "(etkileşimli öğe yok)");

const describeSnapshot = (snapshot: PageSnapshot): string =>
  joinLines(
    snapshotLines(snapshot),
    snapshot.truncated && "… (liste kısaltıldı; aşağı kaydırıp browser_snapshot çağırın)",
  );
