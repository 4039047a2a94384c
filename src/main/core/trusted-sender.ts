import { type OperationName, quickWindowOperations } from "../../bridge/operations.ts";
import type { DesktopWindow, PageCall } from "../../desktop/desktop.ts";
import type { ApplicationWindows } from "./application-windows.ts";

/**
 * Accepts only the top frame of one of our windows, and only while it shows our page: not a subframe, and not
 * a page that it navigated to. A development build may load its pages from a server.
 */
export function isTrustedSender(
  call: Pick<PageCall, "window" | "isMainFrame" | "frameAddress">,
  windows: ApplicationWindows,
  pageServer?: string,
): boolean {
  const { window, isMainFrame, frameAddress } = call;
  if (!isMainFrame || !window.isOpen || !windows.all.has(window)) return false;
  if (frameAddress.startsWith("orvane-app://renderer/")) return true;
  return (
    pageServer !== undefined && (frameAddress === pageServer || frameAddress.startsWith(`${pageServer}/`))
  );
}

export const mayCall = (
  operation: OperationName,
  window: DesktopWindow,
  windows: ApplicationWindows,
): boolean => window !== windows.quick || quickWindowOperations.has(operation);
