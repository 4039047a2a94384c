import { type ReactNode, useRef } from "react";
import chipStyles from "../../base/controls/chip.module.css";
import { ChevronDownIcon } from "../../base/controls/icons.tsx";
import { handleMenuArrowKeys } from "../../base/controls/menu-keys.ts";
import { OneLine } from "../../base/controls/one-line.tsx";
import type { HorizontalSide } from "../../base/controls/placement.ts";
import { Popover, usePopover } from "../../base/controls/popover.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import styles from "./chip-popover.module.css";

export interface ChipPopoverProps {
  /** What the chip shows; without it the chip is a round button that holds only the icon. */
  readonly text?: ReactNode;
  readonly icon?: ReactNode;
  /** Names the chip for a screen reader. */
  readonly label: string;
  readonly hint: string;
  readonly disabled?: boolean | undefined;
  readonly isDangerous?: boolean | undefined;
  readonly look?: "chip" | "text";
  readonly align?: HorizontalSide;
  readonly popup: "dialog" | "menu" | "listbox";
  readonly popupLabel?: string;
  readonly className?: string | undefined;
  /** The content of the popover; `close` hands the focus back to the chip. */
  readonly children: (close: () => void) => ReactNode;
}

/** A chip that opens a popover above itself. The popover's content is made anew at each opening. */
export function ChipPopover({ text, icon, label, hint, disabled, look = "chip", ...rest }: ChipPopoverProps) {
  const { isOpen, setIsOpen, close, root, chip } = usePopover();

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the chip and the popover inside
    <div
      ref={root}
      className={joinClasses(chipStyles.root, text !== undefined && styles.cuttable)}
      onKeyDown={(event) => {
        if (!isOpen || event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        close();
      }}
    >
      <button
        ref={chip}
        type="button"
        className={joinClasses(
          chipStyles.chip,
          !text && styles.round,
          look === "text" && styles.asText,
          rest.isDangerous && styles.dangerous,
        )}
        disabled={disabled}
        aria-haspopup={rest.popup}
        aria-expanded={isOpen}
        aria-label={label}
        title={isOpen ? undefined : hint}
        onClick={() => setIsOpen(!isOpen)}
      >
        {icon}
        {text && (
          <>
            <OneLine kind="name">{text}</OneLine>
            <ChevronDownIcon size={look === "text" ? 12 : 13} className={chipStyles.chevron} />
          </>
        )}
      </button>
      {isOpen && <PopoverAbove {...rest}>{rest.children(close)}</PopoverAbove>}
    </div>
  );
}

interface PopoverAboveProps extends Pick<ChipPopoverProps, "popup" | "popupLabel" | "className" | "align"> {
  readonly children: ReactNode;
}

function PopoverAbove({ popup, popupLabel, className, align = "left", children }: PopoverAboveProps) {
  const popover = useRef<HTMLDivElement>(null);
  const role = popup === "listbox" ? {} : { role: popup, "aria-label": popupLabel };
  return (
    <Popover
      ref={popover}
      {...role}
      align={align}
      direction="up"
      className={joinClasses(styles.popover, className)}
      onKeyDown={handleMenuArrowKeys}
    >
      {children}
    </Popover>
  );
}
