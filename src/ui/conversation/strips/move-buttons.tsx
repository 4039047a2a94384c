import { IconButton } from "../../base/controls/button.tsx";
import styles from "./move-buttons.module.css";

export interface MoveButtonsProps {
  /** The place of the row, and the number of rows. */
  readonly index: number;
  readonly total: number;
  readonly upLabel: string;
  readonly downLabel: string;
  readonly isOff?: boolean;
  onMove(offset: 1 | -1): void;
}

/**
 * Move a row of a list by one. At its end they are not really disabled: that would hand the focus to the composer,
 * where the next Enter sends what is written.
 */
export function MoveButtons({ index, total, upLabel, downLabel, isOff = false, onMove }: MoveButtonsProps) {
  const button = (label: string, arrow: string, offset: 1 | -1, isAtEnd: boolean) => (
    <IconButton
      isSmall
      className={styles.button}
      label={label}
      aria-disabled={isOff || isAtEnd}
      onClick={() => isOff || isAtEnd || onMove(offset)}
    >
      {arrow}
    </IconButton>
  );
  return (
    <>
      {button(upLabel, "↑", -1, index === 0)}
      {button(downLabel, "↓", 1, index === total - 1)}
    </>
  );
}
