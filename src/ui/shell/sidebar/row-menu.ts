import { useRef, useState } from "react";
import type { ContextMenuItem } from "../../base/controls/context-menu.tsx";

const reopenMs = 350;

export interface MenuPlace {
  readonly x: number;
  readonly y: number;
  /** The edge of the menu that stands at x. */
  readonly align: "left" | "right";
  readonly isFromButton?: true;
}

interface RowMenu extends MenuPlace {
  /** The row that the menu belongs to. */
  readonly owner: string;
  readonly label: string;
  readonly items: readonly ContextMenuItem[];
}

export interface RowMenuSlot {
  readonly menu: RowMenu | undefined;
  open(menu: RowMenu): void;
  close(): void;
}

/** Project rows and task rows share one menu. */
export function useRowMenu(onClosed: () => void): RowMenuSlot {
  const [menu, setMenu] = useState<RowMenu>();
  const lastClose = useRef({ owner: "", at: Number.NEGATIVE_INFINITY });
  return {
    menu,
    open(next) {
      const { owner, at } = lastClose.current;
      // A press on the row's own button has just closed the menu, and must not open it again.
      const isClosing = next.isFromButton && owner === next.owner && performance.now() - at < reopenMs;
      if (!isClosing) setMenu(next);
    },
    close() {
      lastClose.current = { owner: menu?.owner ?? "", at: performance.now() };
      setMenu(undefined);
      onClosed();
    },
  };
}
