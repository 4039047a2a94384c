import type { DesktopWindow } from "../../desktop/desktop.ts";

/** The application's own windows, in the order in which they were opened. */
export interface ApplicationWindows {
  readonly all: ReadonlySet<DesktopWindow>;
  readonly main: DesktopWindow | undefined;
  readonly quick: DesktopWindow | undefined;
}
