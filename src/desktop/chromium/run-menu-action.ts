/*
 * Carries out a chosen menu entry, either through the table of roles or through the entry's own
 * `run`. Roles that concern the whole application go to the target; the others act on the focused
 * window or its page, and do nothing when there is none.
 */
import type { MenuRole } from "../desktop.ts";
import type { ChromiumWindow } from "./chromium-window.ts";
import type { MenuAction } from "./menu-keys.ts";

/** The application-wide operations that menu entries use. */
export interface MenuTarget {
  readonly windows: ReadonlySet<ChromiumWindow>;
  readonly isPackaged: boolean;
  quit(): void;
  showAbout(): void;
  hideOtherApplications(): void;
}

/** Runs a menu entry for the focused window. */
export function runMenuAction(
  action: MenuAction,
  window: ChromiumWindow | undefined,
  target: MenuTarget,
): void {
  // Only entries with their own `run` are checked for `isDisabled` here; a role always reaches its
  // handler.
  if (action.kind === "role") roles[action.role](target, window);
  else if (!action.isDisabled) action.run(window);
}

/**
 * The mapped type makes the compiler demand a handler for every `MenuRole`, so the lookup above
 * needs no fallback.
 */
const roles: { readonly [Role in MenuRole]: (target: MenuTarget, window?: ChromiumWindow) => void } = {
  about: (target) => target.showAbout(),
  quit: (target) => target.quit(),
  hide: ({ windows }) => {
    for (const window of windows) window.hide();
  },
  "show-all": ({ windows }) => {
    for (const window of windows) window.show();
  },
  "hide-others": (target) => target.hideOtherApplications(),
  minimise: (_, window) => window?.minimise(),
  close: (_, window) => window?.close(),
  reload: (_, window) => void window?.requestReload(),
  "full-screen": (_, window) => window?.setFullScreen(!window.isFullScreen),
  "developer-tools": ({ isPackaged }, window) => {
    if (!isPackaged) window?.page?.openDeveloperTools();
  },
  undo: (_, window) => window?.page?.edit("undo"),
  redo: (_, window) => window?.page?.edit("redo"),
  cut: (_, window) => window?.page?.edit("cut"),
  copy: (_, window) => window?.page?.edit("copy"),
  paste: (_, window) => window?.page?.edit("paste"),
  "select-all": (_, window) => window?.page?.edit("selectAll"),
};
