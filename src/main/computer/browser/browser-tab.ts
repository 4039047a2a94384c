import { randomUUID } from "node:crypto";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { ConsoleMessage, WebPage, WebPageEvent } from "../../../desktop/web-pages.ts";
import type { BrowserTabInfo } from "../../../shared/system/browser.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { blankAddress } from "./addresses.ts";
import type { TabUse } from "./load-rules.ts";
import { downloadNote, fileRequestNote } from "./model-texts.ts";
import type { EmulatedViewport } from "./viewport.ts";

const agentWindowMs = 20_000;
const maxConsoleEntries = 200;
const maxConsoleText = 2_000;
/** A page may show alerts for ever. */
const maxNotes = 5;
const popUpLimit = { count: 3, withinMs: 10_000 };

export interface BrowserConsoleEntry extends ConsoleMessage {
  /** The page that wrote it. */
  readonly address: string;
}

/** One tab: its page, and what the application remembers about it. */
export class BrowserTab implements TabUse {
  readonly id = randomUUID();
  readonly page: WebPage;
  /** The tab whose page opened this one. */
  readonly openerId: string | undefined;
  readonly console: BrowserConsoleEntry[] = [];
  /** The last load failure, crash or refused navigation. */
  error: string | undefined;
  viewport: EmulatedViewport | undefined;
  /** What agents' actions have set off outside the page, which no snapshot shows. */
  private notes: readonly string[] = [];
  private agentUntil: number;
  private popUpTimes: readonly number[] = [];
  private readonly onChanged: () => void;

  constructor(page: WebPage, opener: BrowserTab | undefined, onChanged: () => void) {
    this.page = page;
    this.openerId = opener?.id;
    this.agentUntil = opener?.agentUntil ?? 0;
    this.onChanged = onChanged;
    page.onEvent((event) => this.follow(event));
  }

  get info(): BrowserTabInfo {
    const { page, error } = this;
    const fallbackTitle =
      page.address === blankAddress ? translate("core.browser.newTabTitle") : page.address;
    return {
      id: this.id,
      url: page.address,
      title: page.title || fallbackTitle,
      loading: page.isLoading,
      canGoBack: page.historyAddress(-1) !== undefined,
      canGoForward: page.historyAddress(1) !== undefined,
      ...(error !== undefined && { error }),
    };
  }

  get isAgents(): boolean {
    return this.agentUntil > 0;
  }

  get isAgentActive(): boolean {
    return Date.now() < this.agentUntil;
  }

  /** An agent acts: for the next 20 seconds the blocked sites bind the page and its pop-ups. */
  touch(): void {
    this.agentUntil = Date.now() + agentWindowMs;
  }

  /** The person navigates. */
  release(): void {
    this.agentUntil = 0;
  }

  note(text: string): void {
    if (!this.notes.includes(text) && this.notes.length < maxNotes) this.notes = [...this.notes, text];
  }

  /** Returns each note once. */
  takeNotes(): readonly string[] {
    const { notes } = this;
    this.notes = [];
    return notes;
  }

  setError(error: string | undefined): void {
    this.error = error;
    this.onChanged();
  }

  /** Records a pop-up of this tab, unless it has opened too many of late. */
  takePopUpSlot(): boolean {
    const now = Date.now();
    this.popUpTimes = this.popUpTimes.filter((time) => now - time < popUpLimit.withinMs);
    if (this.popUpTimes.length >= popUpLimit.count) return false;
    this.popUpTimes = [...this.popUpTimes, now];
    return true;
  }

  private follow(event: WebPageEvent): void {
    switch (event.kind) {
      case "changed":
        this.onChanged();
        break;
      case "load-started":
        this.setError(undefined);
        break;
      case "load-failed":
        this.setError(`${event.reason || translate("core.browser.pageLoadFailed")} (${event.address})`);
        break;
      case "local-file-refused":
        this.setError(translate("core.browser.webCannotOpenLocalFile"));
        break;
      case "crashed":
        this.setError(translate("core.browser.pageCrashed", { reason: event.reason }));
        break;
      case "file-requested":
        this.note(fileRequestNote);
        break;
      case "download-started":
        if (this.isAgentActive) this.note(downloadNote(event.name));
        break;
      case "console": {
        const { level, text, source } = event.message;
        const { address } = this.page;
        this.console.push({
          level,
          text: firstPart(text, maxConsoleText),
          source: firstPart(source, 500),
          address,
        });
        if (this.console.length > maxConsoleEntries) this.console.shift();
        break;
      }
    }
  }
}
