import type { CSSProperties, KeyboardEvent, PointerEvent } from "react";
import { useLocale } from "../../base/state/locale.tsx";
import { type ColumnName, widthLimits } from "../workbench/layout.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./frame.module.css";

/** From the handle's edge to its middle, which lies on the column's edge. */
const toMiddle = 3;

/** Their widths are those that the grid draws: in a narrow window the columns get less than the person chose. */
export function SidebarResizer({ width }: { readonly width: string }) {
  const { t } = useLocale();
  const wanted = useWorkbenchState((state) => state.widths.sidebar);
  return (
    <Resizer
      column="sidebar"
      label={t("wb.app.sidebarWidthLabel")}
      width={wanted}
      style={{ insetInlineStart: `calc(${width} - ${toMiddle}px)` }}
    />
  );
}

export function PanelResizer({
  column,
  width,
}: {
  readonly column: "panel" | "browser";
  readonly width: string;
}) {
  const { t } = useLocale();
  const wanted = useWorkbenchState((state) => state.widths[column]);
  return (
    <Resizer
      column={column}
      label={t("wb.app.detailPanelWidthLabel")}
      width={wanted}
      style={{ insetInlineEnd: `calc(${width} - ${toMiddle}px)` }}
    />
  );
}

/** How far one press of an arrow key goes. */
const keyStep = 16;

/** In a narrow window a column is drawn narrower than the person chose. */
function drawnWidth(handle: Element, column: ColumnName): number {
  const { insetInlineStart, insetInlineEnd } = getComputedStyle(handle);
  return Number.parseFloat(column === "sidebar" ? insetInlineStart : insetInlineEnd) + toMiddle;
}

interface ResizerProps {
  readonly column: ColumnName;
  readonly label: string;
  readonly width: number;
  readonly style: CSSProperties;
}

function Resizer({ column, label, width, style }: ResizerProps) {
  const { t, dir } = useLocale();
  const { layout } = useWorkbench();
  const growsWithPointer = (column === "sidebar") === (dir === "ltr") ? 1 : -1;

  /** From what is seen. A column that has got less than was chosen has no room to grow. */
  const resize = (drawn: number, change: number) =>
    layout.setWidth(column, change > 0 ? Math.max(width, drawn + change) : drawn + change);

  const startResize = (event: PointerEvent<HTMLHRElement>) => {
    event.preventDefault();
    const handle = event.currentTarget;
    const startX = event.clientX;
    const startWidth = drawnWidth(handle, column);
    handle.setPointerCapture(event.pointerId);
    document.documentElement.classList.add("resizing");
    const onMove = (move: globalThis.PointerEvent) =>
      resize(startWidth, (move.clientX - startX) * growsWithPointer);
    const onEnd = () => {
      document.documentElement.classList.remove("resizing");
      handle.removeEventListener("pointermove", onMove);
      handle.removeEventListener("pointerup", onEnd);
      handle.removeEventListener("pointercancel", onEnd);
    };
    handle.addEventListener("pointermove", onMove);
    handle.addEventListener("pointerup", onEnd);
    handle.addEventListener("pointercancel", onEnd);
  };

  const onKeyDown = (event: KeyboardEvent<HTMLHRElement>) => {
    const step = keyStep * growsWithPointer;
    const drawn = drawnWidth(event.currentTarget, column);
    if (event.key === "ArrowRight") resize(drawn, step);
    else if (event.key === "ArrowLeft") resize(drawn, -step);
    else if (event.key === "Enter") layout.resetWidth(column);
    else return;
    event.preventDefault();
  };

  return (
    <hr
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={width}
      aria-valuemin={widthLimits[column].min}
      aria-valuemax={widthLimits[column].max}
      title={t("wb.app.resizerTitle")}
      className={styles.resizer}
      style={style}
      onKeyDown={onKeyDown}
      onPointerDown={startResize}
      onDoubleClick={() => layout.resetWidth(column)}
    />
  );
}
