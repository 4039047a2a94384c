import { appendFileSync } from "node:fs";

/** Writes down what the application asks of the desktop, when a variable names a file for it. */
export function logToFile(path: string | undefined): (line: string) => void {
  return (line) => {
    if (!path) return;
    try {
      appendFileSync(path, `${line}\n`);
    } catch {
      // A diagnostic log must not cause errors itself.
    }
  };
}
