import { joinClasses } from "../join-classes.ts";
import styles from "./meter.module.css";

export interface MeterProps {
  readonly label: string;
  readonly value: number;
  /** 100 when left out. */
  readonly max?: number;
  readonly level?: "ok" | "warn" | "full";
}

/** How much of something is used. */
export function Meter({ label, value, max = 100, level = "ok" }: MeterProps) {
  return (
    <meter
      aria-label={label}
      min={0}
      max={max}
      value={value}
      className={joinClasses(styles.meter, styles[level])}
    />
  );
}

/** For meters that colour by how full they are. */
export const levelOfPercent = (percent: number): "ok" | "warn" | "full" =>
  percent >= 100 ? "full" : percent >= 80 ? "warn" : "ok";
