import { rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { DesktopWindow } from "../../desktop/desktop.ts";
import type { Problems } from "./problems.ts";

/**
 * One of its tabs may have made a window hang, and would do so again after each restart. A file tells the next
 * start, as whoever is tired of waiting ends the application by force.
 */
export function rememberHangs(userData: string, problems: Problems): (window: DesktopWindow) => void {
  const file = join(userData, "window-hangs");
  const forget = () => rmSync(file, { force: true });
  const found = statSync(file, { throwIfNoEntry: false });
  if (found) {
    problems.report({ kind: "window-hung", at: found.mtimeMs });
    forget();
  }
  return (window) => {
    window.on("hanging", () => writeFileSync(file, ""));
    window.on("responding", forget);
  };
}
