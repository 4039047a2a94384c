import { useRef, useState } from "react";
import type { ContextMenuItem } from "../../base/context-menu.tsx";

const reopenMs = 350;

export interface RowMenu {
  /** The row that the menu belongs to. */
  readonly owner: string;
  readonly x: number;
  readonly y: number;
  readonly label: string;
  readonly items: readonly ContextMenuItem[];
  readonly align?: "left" | "right";
}

export interface RowMenuSlot {
  readonly menu: RowMenu | undefined;
  open(menu: RowMenu): void;
  /** From a row's own button: a press on it has just closed the menu, and must not open it again. */
  openFromButton(menu: RowMenu): void;
  close(): void;
}

/** Project rows and task rows share one menu. */
export function useRowMenu(onClosed: () => void): RowMenuSlot {
  const [menu, setMenu] = useState<RowMenu>();
  const lastClose = useRef({ owner: "", at: Number.NEGATIVE_INFINITY });
  return {
    menu,
    open: setMenu,
    openFromButton(next) {
      const { owner, at } = lastClose.current;
      if (owner !== next.owner || performance.now() - at > reopenMs) setMenu(next);
    },
    close() {
      lastClose.current = { owner: menu?.owner ?? "", at: performance.now() };
      setMenu(undefined);
      onClosed();
    },
  };
}
