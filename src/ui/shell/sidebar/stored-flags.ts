import { useState } from "react";
import { readStored, writeStored } from "../../base/state/stored-text.ts";

/** A small switch that a window keeps over restarts; off at first. */
export function useStoredFlag(key: string): [boolean, (value: boolean) => void] {
  const [value, setValue] = useState(() => readStored(key) === "1");
  return [
    value,
    (next) => {
      setValue(next);
      writeStored(key, next ? "1" : "0");
    },
  ];
}
