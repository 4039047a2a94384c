import type { OperatingSystem } from "../operating-system.ts";
import { openMessageWindow } from "./win32/message-window.ts";
import { loadWin32 } from "./win32/win32.ts";
import { createWindows } from "./windows.ts";

/** Only a process on Windows can call this. */
export const loadWindows = (): OperatingSystem => createWindows(loadWin32(), openMessageWindow);
