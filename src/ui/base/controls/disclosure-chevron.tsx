import { joinClasses } from "../join-classes.ts";
import styles from "./disclosure-chevron.module.css";
import { ChevronRightIcon } from "./icons.tsx";

interface DisclosureChevronProps {
  readonly size?: number;
  readonly className?: string | undefined;
}

/** Points forwards, and down while the button or summary that it is in is open. */
export function DisclosureChevron({ size = 12, className }: DisclosureChevronProps) {
  return <ChevronRightIcon size={size} className={joinClasses(styles.chevron, className)} />;
}
