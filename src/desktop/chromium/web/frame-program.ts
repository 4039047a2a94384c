import { callAsText, expression } from "../../../shared/call-as-text.ts";

/** What a frame reports to the shell because the protocol does not. */
export type FrameSignal =
  | { readonly kind: "title"; readonly title: string }
  | { readonly kind: "cursor"; readonly cursor: string }
  /** Whether the focus is now in text that can be formatted. */
  | { readonly kind: "focus"; readonly isFormattedText: boolean }
  | ({ readonly kind: "select" } & OpenedSelect);

export interface OpenedSelect {
  readonly options: readonly ListOption[];
  readonly selectedIndex: number;
  /** The select's box on the screen: counted from the pointer if a click opened it, else from its frame. */
  readonly box: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
  readonly openedBy: "pointer" | "key" | "key-in-frame";
}

export interface ListOption {
  readonly text: string;
  readonly group: string;
  readonly isDisabled: boolean;
  readonly isHidden: boolean;
}

export const frameBinding = "signalShell";

/** Runs in the isolated world of every frame of a web page. */
export const frameProgram = `${callAsText(runInFrame, expression(frameBinding))};`;

export const watchTitleScript = "watchTitle()";
export const chooseOptionScript = (index: number): string => `chooseOption(${index})`;

function runInFrame(callShell: (text: string) => void): void {
  const signal = (message: FrameSignal) => callShell(JSON.stringify(message));
  const isTop = window.top === window;

  let title: string | undefined;
  let watchedHead: HTMLHeadElement | undefined;
  const reportTitle = () => {
    if (document.title === title) return;
    title = document.title;
    signal({ kind: "title", title: title.slice(0, 500) });
  };
  const watchTitle = () => {
    reportTitle();
    if (!document.head || document.head === watchedHead) return;
    watchedHead = document.head;
    const watched = { childList: true, characterData: true, subtree: true };
    new MutationObserver(reportTitle).observe(watchedHead, watched);
  };
  const watchFromStart = () => {
    // The rest of the document may take long to load, or never end.
    if (document.head) return watchTitle();
    // Without its subtree, which would slow down the parser.
    const parent = document.documentElement ?? document;
    const goOn: MutationCallback = (_, observer) => {
      observer.disconnect();
      watchFromStart();
    };
    new MutationObserver(goOn).observe(parent, { childList: true });
  };
  if (isTop) watchFromStart();

  // The browser refuses other schemes too, but would replace the page by its error page.
  const { navigation } = window as unknown as { navigation?: EventTarget };
  navigation?.addEventListener("navigate", (event) => {
    const { destination } = event as Event & { destination: { url: string } };
    if (!/^(https?|file|about|data|blob):/.test(destination.url)) event.preventDefault();
  });

  let cursor = "";
  const reportCursor = (event: MouseEvent) => {
    const [target] = event.composedPath();
    if (!event.isTrusted || !(target instanceof Element)) return;
    // A custom image cursor ends with its fallback keyword.
    const keyword = /[\w-]+$/.exec(getComputedStyle(target).cursor)?.[0] ?? "auto";
    const isEditable = target instanceof HTMLElement && target.isContentEditable === true;
    const wanted = keyword === "auto" && isEditable ? "text" : keyword;
    if (wanted === cursor && event.type === "mousemove") return;
    cursor = wanted;
    signal({ kind: "cursor", cursor });
  };
  window.addEventListener("mouseover", reportCursor, true);
  window.addEventListener("mousemove", reportCursor, true);

  let isFormattedText = false;
  const reportFocus = (event: FocusEvent) => {
    // A document that is an editor as a whole has no element that gets the focus.
    const [target] = event.composedPath();
    const focused = target instanceof Element ? target : document.activeElement;
    const hadFocus = isFormattedText;
    isFormattedText =
      event.type === "focus" && focused instanceof HTMLElement && focused.isContentEditable === true;
    if (event.type === "focus" || hadFocus) signal({ kind: "focus", isFormattedText });
  };
  window.addEventListener("focus", reportFocus, true);
  window.addEventListener("blur", reportFocus, true);

  // The browser's own pop-ups are missing from the page's picture and take no mouse. The shell draws the
  // list of a select itself; dates and times are typed.
  let openSelect: HTMLSelectElement | undefined;
  const openList = (select: HTMLSelectElement, event: Event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    select.focus();
    openSelect = select;
    const { left, top, width, height } = select.getBoundingClientRect();
    const { scale = 1, offsetLeft = 0, offsetTop = 0 } = window.visualViewport ?? {};
    const isClick = event instanceof MouseEvent;
    const [x, y] = isClick ? [event.clientX, event.clientY] : [offsetLeft, offsetTop];
    signal({
      kind: "select",
      options: Array.from(select.options, (option) => ({
        text: option.label.slice(0, 300),
        group: option.closest("optgroup")?.label.slice(0, 300) ?? "",
        isDisabled: option.matches(":disabled"),
        isHidden: option.hidden === true,
      })),
      selectedIndex: select.selectedIndex,
      box: { x: (left - x) * scale, y: (top - y) * scale, width: width * scale, height: height * scale },
      openedBy: isClick ? "pointer" : isTop ? "key" : "key-in-frame",
    });
  };
  const interceptSelect = (event: Event) => {
    const [select] = event.composedPath();
    if (!event.isTrusted || !(select instanceof HTMLSelectElement)) return;
    const isDrawnInPage =
      select.multiple || select.size > 1 || getComputedStyle(select).appearance === "base-select";
    if (isDrawnInPage || select.disabled) return;
    // After the page's own listeners, which may replace the list by one of their own.
    const listener = (same: Event) => same === event && openList(select, event);
    select.addEventListener(event.type, listener, { once: true });
  };
  window.addEventListener("mousedown", (event) => event.button === 0 && interceptSelect(event), true);
  window.addEventListener(
    "keydown",
    (event) => {
      const isAltArrow = event.altKey && (event.key === "ArrowDown" || event.key === "ArrowUp");
      if (isAltArrow || [" ", "Enter", "F4"].includes(event.key)) interceptSelect(event);
    },
    true,
  );
  window.addEventListener("click", (event) => {
    const [input] = event.composedPath();
    const hasPicker = input instanceof HTMLInputElement && /^(date|time|month|week|color)/.test(input.type);
    if (hasPicker) event.preventDefault();
  });

  // This key is normally handled by the browser's own window, which never sees it here.
  window.addEventListener(
    "keydown",
    ({ key, isTrusted }) => {
      if (key !== "Escape" || !isTrusted) return;
      document.exitPointerLock();
      // It fails only when the page has just left full screen by itself.
      if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
    },
    true,
  );

  const chooseOption = (index: number) => {
    const select = openSelect;
    openSelect = undefined;
    if (!select || index === select.selectedIndex || index >= select.options.length) return;
    select.selectedIndex = index;
    select.dispatchEvent(new Event("input", { bubbles: true, composed: true }));
    select.dispatchEvent(new Event("change", { bubbles: true }));
  };
  Object.assign(globalThis, { watchTitle, chooseOption });
}
