import { stat } from "node:fs/promises";

/** False also for a link to nothing, and for what can't be looked at. */
export const exists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );
