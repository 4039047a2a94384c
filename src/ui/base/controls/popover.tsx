import { type ComponentProps, type CSSProperties, type RefObject, useEffect, useRef, useState } from "react";
import { joinClasses } from "../join-classes.ts";
import { type HorizontalSide, useHorizontalPlace, useRoom, type VerticalSide } from "./placement.ts";
import styles from "./popover.module.css";

export interface PopoverProps extends ComponentProps<"div"> {
  readonly ref: RefObject<HTMLDivElement | null>;
  /** It changes sides or moves when it would be cut off, and is no higher than the room there. */
  readonly align: HorizontalSide;
  readonly direction: VerticalSide;
}

/** A raised panel above or below the nearest positioned element. */
export function Popover({ align, direction, className, ...rest }: PopoverProps) {
  const { side, shift } = useHorizontalPlace(rest.ref, align);
  const room = useRoom(rest.ref, direction);
  return (
    <div
      {...rest}
      className={joinClasses("popover", styles.popover, styles[side], styles[room.direction], className)}
      style={
        {
          "--room": room.height === undefined ? undefined : `${room.height}px`,
          translate: shift === 0 ? undefined : `${shift}px`,
        } as CSSProperties
      }
    />
  );
}

/** The state of a button that opens a popover. `root` holds both; a press or the focus elsewhere closes the popover. */
export function usePopover() {
  const [isOpen, setIsOpen] = useState(false);
  const root = useRef<HTMLDivElement>(null);
  const chip = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    if (!isOpen) return;
    const onOther = ({ target }: Event) => {
      if (!root.current?.contains(target as Node)) setIsOpen(false);
    };
    document.addEventListener("mousedown", onOther, true);
    document.addEventListener("focusin", onOther);
    return () => {
      document.removeEventListener("mousedown", onOther, true);
      document.removeEventListener("focusin", onOther);
    };
  }, [isOpen]);

  /** Hands the focus back to the button. */
  const close = () => {
    setIsOpen(false);
    chip.current?.focus();
  };
  return { isOpen, setIsOpen, close, root, chip };
}
