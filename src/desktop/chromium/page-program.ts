import { callAsText, expression } from "../../shared/call-as-text.ts";
import { applyChange, type ValueChange } from "../../shared/value-change.ts";
import type { PageTransport } from "../desktop.ts";
import { createMenuBar } from "./menu-bar.ts";
import { markValue, unmarkValue } from "./message-format.ts";
import { createMessageLoader, loaderWorkerName } from "./message-loader.ts";
import type { FromPage, Packed, ToPage } from "./page-messages.ts";

export interface PageSettings {
  /**
   * The global function through which the page calls the shell. It is removed before the page's own scripts
   * run.
   */
  readonly binding: string;
  /** The global object through which the shell calls the page. */
  readonly receiver: string;
  /** Only pages of this origin get a bridge. */
  readonly origin: string;
  readonly isMac: boolean;
  /** The address of the window's icon, for its title bar and task bars. */
  readonly icon: string;
}

/** What the shell calls in the page. */
interface PageReceiver {
  /** Takes a list of messages as JSON. */
  receive(messages: string): void;
  /** For a large list, which is faster to fetch. Returns false when it has to be sent with `receive`. */
  load(address: string): Promise<boolean>;
  takeFile(id: number): unknown;
}

/**
 * The script that runs in each page before its own: it creates the page's transport and hands it to the
 * bridge.
 */
export function pageScript(settings: PageSettings, bridgeScript: string): string {
  const transport = callAsText(
    runInPage,
    settings,
    markValue,
    unmarkValue,
    applyChange,
    createMenuBar,
    expression(callAsText(createMessageLoader, loaderWorkerName)),
  );
  return `((transport) => {
    if (transport) {
${bridgeScript}
    }
  })(${transport});`;
}

function runInPage(
  settings: PageSettings,
  mark: typeof markValue,
  unmark: typeof unmarkValue,
  change: typeof applyChange,
  createBar: typeof createMenuBar,
  loadMessages: ReturnType<typeof createMessageLoader>,
): PageTransport | undefined {
  const shared = window as unknown as Record<string, unknown>;
  const callShell = shared[settings.binding] as (text: string) => void;
  delete shared[settings.binding];
  const isMainFrame = window.top === window;
  const post = (message: FromPage) => {
    if (isMainFrame) callShell(JSON.stringify(message));
  };

  /**
   * Prevents the browser's default action, while the page still sees the event as not prevented. Calls `act`
   * if none of the page's listeners prevented it, even if they stopped its propagation.
   */
  const takeOver = (event: Event, act: () => void) => {
    let isPrevented = false;
    event.preventDefault();
    Object.defineProperties(event, {
      defaultPrevented: { get: () => isPrevented },
      preventDefault: {
        value: () => {
          isPrevented = true;
        },
      },
      returnValue: {
        get: () => !isPrevented,
        set: (value) => {
          isPrevented ||= !value;
        },
      },
    });
    setTimeout(() => {
      if (!isPrevented) act();
    });
  };

  const menuBar = isMainFrame ? createBar((id) => post({ kind: "menu", id })) : undefined;
  let menuKeys: readonly string[] = [];
  const editingKeys = /^(Key[ACVXZ]|Arrow\w+|Home|End|Backspace|Delete|Insert|Enter|Space)$/;
  const isShortcut = (event: KeyboardEvent): boolean => {
    const { key, ctrlKey, altKey, shiftKey, metaKey } = event;
    if (event.isComposing || event.getModifierState("AltGraph")) return false;
    // By what is printed on the key, as the shell reads it: a French "A" is where others have "Q".
    const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : event.code;
    const pressed = [ctrlKey && "Ctrl", altKey && "Alt", shiftKey && "Shift", metaKey && "Meta", code];
    if (menuKeys.includes(pressed.filter(Boolean).join("+"))) return true;
    // For these keys the browser reports a context menu at the focused element.
    if (code === "F10" && shiftKey && !(ctrlKey || altKey || metaKey)) return false;
    if (/^(F\d+|Browser\w+)$/.test(code) || (shiftKey && code === "Escape")) return true;
    // Alt writes characters on a Mac, and with the number pad on Windows.
    if (altKey && !settings.isMac && !code.startsWith("Numpad")) return true;
    const isCommand = settings.isMac ? metaKey || code === "Tab" : ctrlKey;
    const isEditing = editingKeys.test(code) && !(shiftKey && /^Key[ACX]$/.test(code));
    return isCommand && !(isEditing || (code === "KeyY" && !shiftKey));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isShortcut(event)) return;
    const { key, code, ctrlKey, altKey, shiftKey, metaKey } = event;
    const press = { key, code, ctrlKey, altKey, shiftKey, metaKey };
    takeOver(event, () => {
      // The shell cancels the input method's composition. Only then may the field be blurred briefly, which
      // resets the input method; any earlier, the composed text would stay.
      if (key === "Process") window.addEventListener("compositionend", leaveField, { once: true });
      const isForBar = key === "F10" && !(ctrlKey || altKey || shiftKey || metaKey);
      if (!isForBar || !menuBar?.open()) post({ kind: "key", press });
    });
  };
  const leaveField = () => {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement)) return;
    activeElement.blur();
    activeElement.focus();
  };
  window.addEventListener("keydown", onKeyDown, true);
  const onContextMenu = (event: MouseEvent) => {
    const { target, clientX, clientY } = event;
    takeOver(event, () => {
      // The terminal answers the event by putting its text field under the pointer.
      const places = [target, document.elementFromPoint(clientX, clientY)];
      const isTextField = places.some((place) => place instanceof Element && place.matches(":read-write"));
      if (isTextField) menuBar?.openEditing(clientX, clientY);
    });
  };
  window.addEventListener("contextmenu", onContextMenu, true);

  // The browser would persist its own zoom level. A listener added only when Ctrl goes down would miss the
  // first wheel events while the page is busy.
  const refuseZoom = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  window.addEventListener("wheel", refuseZoom, { passive: false, capture: true });

  const refuseDrop = (event: DragEvent) => {
    const { dataTransfer, target } = event;
    const isEditable = target instanceof Element && target.closest("input, textarea, [contenteditable]");
    const wouldOpen = dataTransfer?.types.some((type) => type === "Files" || type === "text/uri-list");
    if (event.defaultPrevented || !dataTransfer || !wouldOpen) return;
    if (isEditable && !dataTransfer.types.includes("Files")) return;
    event.preventDefault();
    dataTransfer.dropEffect = "none";
  };
  window.addEventListener("dragover", refuseDrop);
  window.addEventListener("drop", refuseDrop);

  if (!isMainFrame) return undefined;

  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || event.button === 2) return;
    const isElsewhere = event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1;
    if (!isElsewhere && ["", "_self", "_top", "_parent"].includes(link.target)) return;
    event.preventDefault();
    post({ kind: "link", address: link.href });
  };
  window.addEventListener("click", onClick);
  window.addEventListener("auxclick", onClick);

  // The shell can block only navigations that make a request; the others are blocked here.
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener("navigate", (event) => {
    const { destination } = event as Event & { destination: { url: string; sameDocument: boolean } };
    if (!destination.sameDocument && destination.url !== location.href) event.preventDefault();
  });

  if (location.origin !== settings.origin || !location.href.startsWith(`${settings.origin}/`))
    return undefined;

  let title: string | undefined;
  let shownTitle: string | undefined;
  const keepTitle = () => {
    // A document takes no title before it has a head.
    if (title === undefined || !document.head || document.title === shownTitle) return;
    document.title = title;
    shownTitle = document.title;
  };
  window.addEventListener("DOMContentLoaded", () => {
    keepTitle();
    document.head.append(Object.assign(document.createElement("link"), { rel: "icon", href: settings.icon }));
    const watched = { childList: true, characterData: true, subtree: true };
    new MutationObserver(keepTitle).observe(document.head, watched);
  });

  const reportFocus = () => post({ kind: "focus", hasFocus: document.hasFocus() });
  window.addEventListener("focus", reportFocus);
  window.addEventListener("blur", reportFocus);
  document.addEventListener("visibilitychange", () => post({ kind: "changed" }));

  type Base64 = { toBase64?(): string };
  const bytesToText = (bytes: Uint8Array) => {
    const text = (bytes as Base64).toBase64?.();
    if (text !== undefined) return text;
    let characters = "";
    for (let at = 0; at < bytes.length; at += 0x8000) {
      characters += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
    }
    return btoa(characters);
  };
  const textToBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
  const pack = (value: unknown): Packed => {
    const marked = mark(value, bytesToText);
    return { value: marked, isMarked: marked !== value };
  };
  const unpack = ({ value, isMarked }: Packed) => (isMarked ? unmark(value, textToBytes) : value);

  interface Waiting {
    resolve(value: unknown): void;
    reject(error: Error): void;
  }
  const waiting = new Map<number, Waiting>();
  const files = new Map<number, unknown>();
  const subscriptions = new Set<{ readonly listener: (message: unknown) => void }>();
  let lastId = 0;
  let hasListened = false;
  const ask = (post: (id: number) => void) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      post(id);
      waiting.set(id, { resolve, reject });
    });

  const handleMessage = (value: unknown) => {
    for (const { listener } of [...subscriptions]) {
      try {
        listener(value);
      } catch (error) {
        // The other listeners get the message all the same.
        reportError(error);
      }
    }
  };
  /** The last push for each key, to which the next change is applied. */
  const known = new Map<string, unknown>();

  const receive = (message: ToPage) => {
    if (message.kind === "title") {
      title = message.title;
      shownTitle = undefined;
      keepTitle();
    } else if (message.kind === "menu") {
      menuKeys = message.keys;
      menuBar?.show(message.menus, message.editing);
    } else if (message.kind === "push") {
      handleMessage(unpack(message.value));
    } else if (message.kind === "changed-push") {
      const value = change(known.get(message.key), unpack(message.change) as ValueChange);
      known.set(message.key, value);
      if (message.forget !== undefined) known.delete(message.forget);
      handleMessage(value);
    } else {
      const call = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.kind === "answer") call?.resolve(unpack(message.value));
      else call?.reject(new Error(message.message));
    }
  };
  /** Lists load side by side and are received in order. After one has failed, none may overtake it. */
  let lastLoad = Promise.resolve(true);
  const receiver: PageReceiver = {
    receive: (messages) => JSON.parse(messages).forEach(receive),
    load(address) {
      const loaded = Promise.all([lastLoad, loadMessages(address)]).then(([isInOrder, messages]) => {
        if (!isInOrder || !messages) return false;
        messages.forEach(receive);
        return true;
      });
      lastLoad = loaded.catch(() => true);
      return loaded;
    },
    takeFile(id) {
      const file = files.get(id);
      files.delete(id);
      return file;
    },
  };
  Object.defineProperty(window, settings.receiver, { value: Object.freeze(receiver) });

  return {
    request: (channel, args) => ask((id) => post({ kind: "request", id, channel, args: pack(args) })),
    send: (channel, args) => post({ kind: "message", channel, args: pack(args) }),
    subscribe(listener) {
      const subscription = { listener };
      subscriptions.add(subscription);
      if (!hasListened) post({ kind: "listening" });
      hasListened = true;
      return () => subscriptions.delete(subscription);
    },
    pathForFile: (file) =>
      ask((id) => {
        files.set(id, file);
        post({ kind: "path", id });
      }) as Promise<string>,
  };
}
