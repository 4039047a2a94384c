/*
 * Joins two DevTools sessions: the page's, from which frames and signals come, and the window's,
 * in whose document they are shown. Page events, frame signals and answers from the window change
 * the fields here, and `refresh` then works out the whole view state again and posts it as a
 * script if its text has changed. Input takes the opposite path, from a binding in the window
 * through `receive` and `passOn` to the page. Disposal is final, and a window that goes on to
 * another document causes it.
 */
import { randomUUID } from "node:crypto";
import type { Unsubscribe } from "../../../../shared/emitter.ts";
import { isFormattingKey, type KeyPress } from "../../../../shared/settings/accelerators.ts";
import type { Area } from "../../../desktop.ts";
import type { PageDialog, PageDialogTexts, Point } from "../../../web-pages.ts";
import { ignoreRefusal } from "../../devtools-pipe.ts";
import { messageFolder, type PageConnection } from "../../page-connection.ts";
import type { ChromiumWebPage } from "../chromium-web-page.ts";
import { chooseOptionScript, type FrameSignal, type OpenedSelect } from "../frame-program.ts";
import type { KeyStroke } from "../key-events.ts";
import type { PageTarget } from "../page-target.ts";
import { FrameFeed } from "./frame-feed.ts";
import { InputRelay } from "./input-relay.ts";
import type { PersonInput, ShownDialog, ShownList, ViewMessage, ViewState } from "./view-messages.ts";
import { renderScript, viewBinding, viewProgram } from "./view-program.ts";

export interface ViewServices {
  /** What windows may fetch, by the last part of its address. */
  readonly feeds: Map<string, () => Promise<Buffer>>;
  /** The application's menu keeps its accelerators. */
  isMenuKey(press: KeyPress): boolean;
  /**
   * Called again for each description of an open dialog, so changed texts appear with the next
   * refresh.
   */
  dialogTexts(): PageDialogTexts;
  /** Puts text on the desktop's clipboard. */
  copyText(text: string): Promise<void>;
}

export interface ShownPage {
  readonly page: ChromiumWebPage;
  readonly area: Area;
  readonly zoom: number;
}

/** Shows a web page in one document of a window, and lets the person use it there. */
export class WebView {
  private readonly window: PageConnection;
  private readonly services: ViewServices;
  /**
   * Serves as the key of the feed, the name of the isolated world and the end of the address that
   * the view program gets, so these must stay the same string.
   */
  private readonly name = randomUUID();
  private readonly feed = new FrameFeed();
  private readonly relay: InputRelay;
  private readonly subscriptions: Unsubscribe[];
  /**
   * Holds the context id that scripts run in, or undefined when set-up was refused; nothing is
   * rendered then.
   */
  private readonly installed: Promise<number | undefined>;
  private shown: ShownPage | undefined;
  private target: PageTarget | undefined;
  private unfollowPage: Unsubscribe | undefined;
  private unfollowTarget: Unsubscribe | undefined;
  private cursor = "auto";
  private hasFormattingKeys = false;
  private pressedAt: Point = { x: 0, y: 0 };
  /**
   * The frame's id is kept because the choice must be carried out in the frame that opened the
   * list.
   */
  private list: (ShownList & { readonly frameId: string }) | undefined;
  private dialog: { readonly id: number; readonly asked: PageDialog } | undefined;
  /**
   * Dialogs and lists share this counter, so a late answer to an overlay that has been replaced
   * matches no current id.
   */
  private lastOverlayId = 0;
  private rendered = "";
  private isDisposed = false;

  constructor(window: PageConnection, services: ViewServices) {
    const { session, targetId } = window;
    this.window = window;
    this.services = services;
    this.relay = new InputRelay(services.copyText);
    // `next` is handed over without its object, so it must not depend on being called as a method.
    services.feeds.set(this.name, this.feed.next);
    // The isolated world ends with its document, so a navigation of the window's main frame ends
    // the view. Child frames have other ids and do not.
    this.subscriptions = [
      session.on("Runtime.bindingCalled", ({ name, payload }) => {
        if (name === viewBinding) this.receive(JSON.parse(payload));
      }),
      session.on("Page.frameNavigated", ({ frame }) => frame.id === targetId && this.dispose()),
      session.on("Inspector.targetCrashed", () => this.dispose()),
      session.on("Target.detachedFromTarget", () => this.dispose()),
    ];
    this.installed = this.install().catch((error: unknown) => void ignoreRefusal(error));
  }

  /** False once the window has gone on to another document. */
  isIn(window: PageConnection): boolean {
    return this.window === window && !this.isDisposed;
  }

  /**
   * The same page with a new area or zoom keeps its subscription and is only rendered again.
   * Another page, or undefined, first drops the old one.
   */
  show(shown: ShownPage | undefined): void {
    if (this.isDisposed) return;
    if (shown?.page !== this.shown?.page) {
      this.unfollowPage?.();
      this.unfollowPage = shown?.page.onEvent(({ kind }) => {
        // An earlier listener of the same event may have shown another page already.
        if (this.shown?.page !== shown.page) return;
        // The open list and the focus belonged to the previous document. They are cleared before
        // the refresh below, so that the same event removes them from the window.
        if (kind === "load-started") {
          this.list = undefined;
          this.hasFormattingKeys = false;
        }
        if (kind === "closed") this.show(undefined);
        else if (kind !== "console") this.refresh();
      });
    }
    this.shown = shown;
    this.refresh();
  }

  dispose(): void {
    // Must come before the flag is set, because `show` does nothing afterwards and the page and
    // target would stay subscribed.
    this.show(undefined);
    this.isDisposed = true;
    for (const unsubscribe of this.subscriptions) unsubscribe();
    this.services.feeds.delete(this.name);
    this.feed.dispose();
  }

  private async install(): Promise<number> {
    const { session, targetId } = this.window;
    // Posted before the world exists, so that the program finds the binding when it runs. The name
    // limits the binding to worlds called the same.
    session.post("Runtime.addBinding", { name: viewBinding, executionContextName: this.name });
    const world = await session.send("Page.createIsolatedWorld", { frameId: targetId, worldName: this.name });
    const contextId = world.executionContextId;
    session.post("Runtime.evaluate", { expression: viewProgram(messageFolder + this.name), contextId });
    return contextId;
  }

  private refresh(): void {
    const page = this.shown?.page;
    // A failed page counts as having no target, which stops its frames and signals while its label
    // is still shown.
    const connection = page?.hasFailed ? undefined : page?.connection;
    const target = connection?.target;
    // A page can get another target while it stays shown. Cursor, focus and list describe the old
    // one, so they start afresh.
    if (target !== this.target) {
      this.target = target;
      this.cursor = "auto";
      this.hasFormattingKeys = false;
      this.list = undefined;
      this.unfollowTarget?.();
      this.unfollowTarget = target?.signals.subscribe((signal, frameId) => this.onSignal(signal, frameId));
    }
    // Compared by identity: a dialog keeps its id through repeated refreshes, and the next one
    // gets a new id, say 2 after 1.
    if (page?.dialog !== this.dialog?.asked) {
      this.dialog = page?.dialog && { id: ++this.lastOverlayId, asked: page.dialog };
    }
    const isDense = !page?.device && (connection?.browser.display.scale ?? 1) > 1;
    this.feed.follow(
      page &&
        target && {
          session: target.session,
          size: page.shownSize,
          isDense,
          onWrongSize: () => page.applySize(),
        },
    );

    const expression = renderScript(this.shown && this.describe(this.shown));
    if (expression === this.rendered) return;
    // Remembered before it is posted, so that an equal state is not queued twice while set-up is
    // still under way.
    this.rendered = expression;
    void this.installed.then((contextId) => {
      if (contextId !== undefined) this.window.session.post("Runtime.evaluate", { expression, contextId });
    });
  }

  private describe({ page, area, zoom }: ShownPage): ViewState {
    const { width, height } = page.shownSize;
    return {
      area,
      zoom,
      pageSize: { width, height },
      label: page.title || page.address,
      isBlank: page.hasFailed,
      cursor: this.cursor,
      hasFormattingKeys: this.hasFormattingKeys,
      dialog: this.dialog && describeDialog(this.dialog.id, this.dialog.asked, this.services.dialogTexts()),
      list: this.list,
    };
  }

  private onSignal(signal: FrameSignal, frameId: string): void {
    if (signal.kind === "cursor") this.cursor = signal.cursor;
    if (signal.kind === "focus") this.hasFormattingKeys = signal.isFormattedText;
    // A list opens only if the page's last noted input came from the person, not when a script
    // caused it.
    if (signal.kind === "select" && this.shown?.page.lastInput?.by === "person") {
      const { options, selectedIndex } = signal;
      const box = placeSelect(signal, this.pressedAt);
      this.list = { id: ++this.lastOverlayId, frameId, options, selectedIndex, box };
    }
    this.refresh();
  }

  private receive(message: ViewMessage): void {
    if (message.kind === "input") this.passOn(message.input);
    else if (message.kind === "dialog") {
      if (message.id === this.dialog?.id) this.shown?.page.answerDialog(message.isAccepted, message.text);
    } else if (message.id === this.list?.id) {
      const { frameId } = this.list;
      // Cleared before the choice runs, so a second answer with this id is ignored. A missing
      // index closes the list without choosing.
      this.list = undefined;
      this.refresh();
      if (message.index === undefined) return;
      this.target?.frames.runIn(frameId, chooseOptionScript(message.index)).catch(ignoreRefusal);
    }
  }

  private passOn(input: PersonInput): void {
    const page = this.shown?.page;
    if (!page?.connection || page.hasFailed) return;
    // Menu keys return before the input is noted, so they neither reach the page nor count as its
    // use.
    if (input.kind === "key" && this.isForMenu(toKeyPress(input.stroke))) return;
    const isMove = input.kind === "mouse" && input.type === "mouseMoved";
    // Mere movement is not noted, so hovering does not make the person the source of the last
    // input.
    if (!isMove) page.noteInput("person");
    if (input.kind === "mouse" && input.type === "mousePressed") this.pressedAt = input;
    this.relay.send(page.connection, input, this.feed.pageScale);
  }

  private isForMenu(press: KeyPress): boolean {
    // In formatted text a formatting key goes to the page, even if the menu has the same
    // accelerator.
    const isForPage = this.hasFormattingKeys && isFormattingKey(press, process.platform);
    return !isForPage && this.services.isMenuKey(press);
  }
}

/**
 * An address without a host, such as about:blank, is shown itself, cut to 200 characters. An
 * undefined `cancel` or `defaultText` marks a dialog that has no such part.
 */
function describeDialog(id: number, dialog: PageDialog, texts: PageDialogTexts): ShownDialog {
  const { kind, address, message, defaultText } = dialog;
  return {
    id,
    site: (URL.canParse(address) && new URL(address).host) || address.slice(0, 200),
    message: kind === "beforeunload" ? texts.leaveQuestion : message,
    defaultText: kind === "prompt" ? defaultText : undefined,
    accept: texts.accept,
    cancel: kind === "alert" ? undefined : texts.cancel,
  };
}

/** A frame does not know where it lies in the page, so its select is found through the last click. */
function placeSelect({ box, openedBy }: OpenedSelect, pressedAt: Point): Area {
  if (openedBy === "key") return box;
  const offset = openedBy === "pointer" ? box : { x: 0, y: 0 };
  // With a press at (300, 200), a pointer box at (-20, 5) lands at (280, 205). Otherwise the
  // list's corner lies at the press itself; width and height stay.
  return { ...box, x: pressedAt.x + offset.x, y: pressedAt.y + offset.y };
}

const toKeyPress = ({ key, code, modifiers }: KeyStroke): KeyPress => ({
  key,
  code,
  altKey: modifiers.includes("alt"),
  ctrlKey: modifiers.includes("control"),
  metaKey: modifiers.includes("meta"),
  shiftKey: modifiers.includes("shift"),
});
