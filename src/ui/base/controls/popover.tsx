import { type ComponentProps, type RefObject, useEffect, useRef, useState } from "react";
import { joinClasses } from "../join-classes.ts";
import { type HorizontalSide, useFlipHorizontal, type VerticalSide } from "./placement.ts";
import styles from "./popover.module.css";

export interface PopoverProps extends ComponentProps<"div"> {
  readonly ref: RefObject<HTMLDivElement | null>;
  /** It changes sides when it would be cut off. */
  readonly align: HorizontalSide;
  readonly direction: VerticalSide;
}

/** A raised panel above or below the nearest positioned element. */
export function Popover({ align, direction, className, ...rest }: PopoverProps) {
  const side = useFlipHorizontal(rest.ref, true, align);
  return (
    <div
      {...rest}
      className={joinClasses("popover", styles.popover, styles[side], styles[direction], className)}
    />
  );
}

/** The state of a button that opens a popover. `root` holds both; a press outside it closes the popover. */
export function usePopover() {
  const [isOpen, setIsOpen] = useState(false);
  const root = useRef<HTMLDivElement>(null);
  const chip = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    if (!isOpen) return;
    const onPress = (event: MouseEvent) => {
      if (!root.current?.contains(event.target as Node)) setIsOpen(false);
    };
    document.addEventListener("mousedown", onPress, true);
    return () => document.removeEventListener("mousedown", onPress, true);
  }, [isOpen]);

  /** Hands the focus back to the button. */
  const close = () => {
    setIsOpen(false);
    chip.current?.focus();
  };
  return { isOpen, setIsOpen, close, root, chip };
}
