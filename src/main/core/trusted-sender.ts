import { type OperationName, quickWindowOperations } from "../../bridge/operations.ts";
import type { DesktopWindow, PageCall } from "../../desktop/desktop.ts";
import type { ApplicationWindows } from "./application-windows.ts";

/**
 * Only the top page of one of our windows is heard, and only while it is our page: not a frame in it,
 * and not what it may have navigated to. A development build may have its pages from a server.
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
