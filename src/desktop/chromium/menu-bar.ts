/** One menu of the bar, as pages draw it. */
export interface ShownMenu {
  readonly label: string;
  readonly entries: readonly ShownEntry[];
}

export type ShownEntry =
  | { readonly kind: "separator" }
  | {
      readonly kind: "action";
      /** Its index among all actions of the menu. */
      readonly id: number;
      readonly label: string;
      readonly keys: string;
      readonly isDisabled: boolean;
      /** Can't be chosen while a dialog is open in the page. */
      readonly isForPage: boolean;
    };

/** The bar of a page. */
export interface MenuBar {
  /** Replaces the bar's menus. Without menus there is no bar. */
  show(menus: readonly ShownMenu[], editing: ShownMenu): void;
  /** Offers cut, copy and paste at a point of the page. */
  openEditing(x: number, y: number): void;
  /** Opens the bar from the keyboard. Returns false when there is no bar. */
  open(): boolean;
}

/**
 * Draws the application's menu above the page, which shrinks by the bar's height. It is serialised into the
 * page and may use nothing but its arguments.
 */
export function createMenuBar(choose: (id: number) => void): MenuBar {
  const height = 28;
  const emptyPageMs = 1_000;
  const style = `
    :host {
      --text: light-dark(#55524b, #b9b6ad); --strong: light-dark(#1d1c1a, #ecebe6); --hover: light-dark(#e8e7e1, #33332f);
      --raised: light-dark(#ffffff, #242422); --line: light-dark(#ecebe6, #3c3c38);
      position: fixed; inset: 0 0 auto; z-index: 2147483647; height: ${height}px; color-scheme: light dark; color: var(--text);
      font: 12px/1 "Inter", "SF Pro Text", "Segoe UI", "Noto Sans", system-ui, sans-serif; user-select: none;
    }
    [role=menubar] { display: flex; align-items: center; height: 100%; padding: 0 6px; }
    button { border: 0; background: none; color: inherit; font: inherit; cursor: default; outline: none; }
    [role=menubar] > button { height: 22px; padding: 0 8px; border-radius: 5px; }
    [role=menubar] > button:hover, button[aria-expanded=true] { background: var(--hover); color: var(--strong); }
    [role=menu] {
      inset: auto; box-sizing: border-box; margin: 0; min-width: 232px; max-height: calc(100vh - ${height + 8}px);
      padding: 5px; overflow: auto;
      border: 1px solid var(--line); border-radius: 12px; outline: none; background: var(--raised); color: var(--strong);
      font-size: 13px;
      box-shadow: 0 8px 28px rgb(0 0 0 / 18%);
    }
    [role=menu] button {
      display: flex; justify-content: space-between; gap: 32px; align-items: center; width: 100%; height: 28px;
      padding: 0 9px; border-radius: 6px; white-space: nowrap;
    }
    [role=menu] button:focus { background: var(--hover); }
    [role=menu] button:disabled { opacity: 0.45; }
    kbd { color: var(--text); font: inherit; font-size: 12px; }
    hr { height: 1px; margin: 5px 10px; border: 0; background: var(--line); }
  `;

  interface Menu {
    readonly title: HTMLButtonElement;
    readonly list: HTMLElement;
    /** Those that can be chosen now. */
    readonly items: readonly HTMLButtonElement[];
    readonly pageItems: readonly HTMLButtonElement[];
  }
  let menus: readonly Menu[] = [];
  let editingMenu: Menu | undefined;
  let opened: Menu | undefined;
  /** The element that gets the focus back. */
  let focused: Element | null = null;
  /** Supports press on a title, drag down the menu, release on an entry. */
  let isHeldFromTitle = false;

  const host = document.createElement("shell-menu-bar");
  const bar = document.createElement("div");
  bar.role = "menubar";
  const shadow = host.attachShadow({ mode: "open" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  shadow.adoptedStyleSheets = [sheet];
  shadow.append(bar);

  const hide = () => {
    opened?.list.hidePopover();
    opened?.title.setAttribute("aria-expanded", "false");
    opened = undefined;
  };
  const close = () => {
    if (!opened) return;
    hide();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    focused = null;
  };
  const open = (menu: Menu, isByKey = false) => {
    if (opened) hide();
    else focused = document.activeElement;
    opened = menu;
    const { title, list, pageItems } = menu;
    // A palette gives way to what is chosen.
    const isCovered = document.querySelector('[aria-modal="true"]:not(.palette)') !== null;
    for (const item of pageItems) item.disabled = isCovered;
    const { left, right, bottom } = title.getBoundingClientRect();
    const isRightToLeft = getComputedStyle(host).direction === "rtl";
    list.style.top = `${bottom + 3}px`;
    if (isRightToLeft) list.style.right = `${innerWidth - right}px`;
    else list.style.left = `${left}px`;
    list.showPopover();
    title.setAttribute("aria-expanded", "true");
    ((isByKey && menu.items[0]) || list).focus();
  };
  const act = (id: number) => {
    close();
    choose(id);
  };

  const createItem = (entry: ShownEntry & { kind: "action" }): HTMLButtonElement => {
    const item = document.createElement("button");
    item.role = "menuitem";
    item.tabIndex = -1;
    item.disabled = entry.isDisabled;
    item.toggleAttribute("data-for-page", entry.isForPage);
    item.append(entry.label);
    if (entry.keys) {
      const keys = document.createElement("kbd");
      // In a menu that is written from right to left, "Ctrl+," would begin with the comma.
      keys.dir = "ltr";
      keys.textContent = entry.keys;
      keys.ariaHidden = "true";
      item.append(keys);
    }
    item.onpointermove = () => item.focus();
    item.onclick = () => act(entry.id);
    item.onpointerup = () => {
      if (isHeldFromTitle) act(entry.id);
    };
    return item;
  };
  const createMenu = ({ label, entries }: ShownMenu): Menu => {
    const title = document.createElement("button");
    title.role = "menuitem";
    title.tabIndex = -1;
    title.ariaHasPopup = "menu";
    title.ariaExpanded = "false";
    title.textContent = label;
    const list = document.createElement("div");
    list.role = "menu";
    list.ariaLabel = label;
    list.tabIndex = -1;
    list.popover = "manual";
    list.append(
      ...entries.map((entry) => (entry.kind === "action" ? createItem(entry) : document.createElement("hr"))),
    );
    const pageItems = [...list.querySelectorAll<HTMLButtonElement>("button[data-for-page]:enabled")];
    const menu = {
      title,
      list,
      pageItems,
      get items() {
        return [...list.querySelectorAll<HTMLButtonElement>("button:enabled")];
      },
    };
    title.onpointerdown = (event) => {
      // Keep the page's selection, which the menu may have to copy.
      event.preventDefault();
      if (event.button !== 0) return;
      isHeldFromTitle = true;
      if (opened === menu) close();
      else open(menu);
    };
    title.onmousedown = (event) => event.preventDefault();
    list.onmousedown = (event) => event.preventDefault();
    title.onpointerenter = () => {
      if (opened && opened !== menu) open(menu);
    };
    return menu;
  };

  const step = (from: number, by: number, count: number) => (from + by + count) % count;
  const onKey = (event: KeyboardEvent) => {
    if (!opened) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { items } = opened;
    const at = items.indexOf(shadow.activeElement as HTMLButtonElement);
    const turn = (by: number) => {
      const next = opened && opened !== editingMenu && menus[step(menus.indexOf(opened), by, menus.length)];
      if (next) open(next, true);
    };
    const forward = getComputedStyle(host).direction === "rtl" ? -1 : 1;
    const { key } = event;
    if (key === "Escape" || key === "F10" || key === "Tab") close();
    else if (key === "ArrowRight") turn(forward);
    else if (key === "ArrowLeft") turn(-forward);
    else if (key === "ArrowDown") items[step(at, 1, items.length)]?.focus();
    else if (key === "ArrowUp") items[step(Math.max(at, 0), -1, items.length)]?.focus();
    else if (key === "Home") items[0]?.focus();
    else if (key === "End") items.at(-1)?.focus();
    else if (key === "Enter" || key === " ") items[at]?.click();
    else {
      const later = [...items.slice(at + 1), ...items.slice(0, at + 1)];
      const letter = key.toLocaleLowerCase();
      later.find((item) => item.textContent?.toLocaleLowerCase().startsWith(letter))?.focus();
    }
  };
  window.addEventListener("keydown", onKey, true);
  window.addEventListener("blur", close);
  window.addEventListener(
    "pointerdown",
    (event) => {
      isHeldFromTitle = false;
      if (event.target !== host) close();
    },
    true,
  );

  const place = () => {
    const root = document.documentElement;
    root.style.boxSizing = "border-box";
    root.style.paddingTop = menus.length > 0 ? `${height}px` : "";
    // Without a bar it still holds the menu of text fields.
    host.style.height = menus.length > 0 ? "" : "0";
    bar.style.display = menus.length > 0 ? "" : "none";
    if (menus.length === 0) host.remove();
    else if (hasPainted) root.append(host);
  };
  // A window is shown at its first contentful paint, which must be the page's, not the bar's.
  let hasPainted = false;
  const showNow = () => {
    // Re-inserting the bar would close an open menu.
    if (hasPainted) return;
    hasPainted = true;
    place();
  };
  new PerformanceObserver((list) => {
    if (list.getEntriesByName("first-contentful-paint").length > 0) showNow();
  }).observe({ type: "paint", buffered: true });
  window.addEventListener("load", () => setTimeout(showNow, emptyPageMs));
  return {
    openEditing(x, y) {
      if (!editingMenu?.items.length) return;
      const { list } = editingMenu;
      if (!host.isConnected) document.documentElement.append(host);
      open(editingMenu);
      list.style.right = "auto";
      list.style.left = `${Math.max(0, Math.min(x, innerWidth - list.offsetWidth))}px`;
      list.style.top = `${y + list.offsetHeight > innerHeight ? Math.max(0, y - list.offsetHeight) : y}px`;
    },
    show(shown, editing) {
      close();
      editingMenu?.list.remove();
      editingMenu = createMenu(editing);
      shadow.append(editingMenu.list);
      menus = shown.map(createMenu);
      bar.replaceChildren(...menus.flatMap(({ title, list }) => [title, list]));
      if (document.body) return place();
      // Before anything is drawn, so that nothing moves.
      const observer = new MutationObserver(() => {
        if (!document.body) return;
        observer.disconnect();
        place();
      });
      observer.observe(document, { childList: true, subtree: true });
    },
    open() {
      const [first] = menus;
      if (first) open(first, true);
      return first !== undefined;
    },
  };
}
