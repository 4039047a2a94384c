import type { CommandName, MenuCommandName, UpdateMessage } from "../../bridge/updates.ts";
import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import { Emitter, type Unsubscribe } from "../../shared/emitter.ts";
import type { ApplicationWindows } from "./application-windows.ts";

export type Broadcast = (message: UpdateMessage) => void;

export interface Updates {
  readonly broadcast: Broadcast;
  /** For services of the main process. Listeners are called after the message was sent to the windows. */
  readonly onUpdate: (listener: (message: UpdateMessage) => void) => Unsubscribe;
}

export function createUpdates(desktop: Pick<Desktop, "push">, windows: ApplicationWindows): Updates {
  const sent = new Emitter<[UpdateMessage]>();
  return {
    broadcast(message) {
      const openWindows = [...windows.all].filter((window) => window.isOpen);
      // The whole thread goes out many times a second: a window that is behind needs only the latest.
      desktop.push(openWindows, message, {
        ...(message.type === "thread" && { replaces: `thread ${message.state.summary.id}` }),
      });
      sent.emit(message);
    },
    onUpdate: sent.subscribe,
  };
}

/** Sends a command to one window as soon as its page listens: it may have only just opened. */
export function sendCommand(desktop: Pick<Desktop, "push">, window: DesktopWindow, name: CommandName): void {
  const message: UpdateMessage = { type: "command", name };
  if (window.isListening) {
    desktop.push([window], message);
    return;
  }
  const stop = window.on("listening", () => {
    stop();
    desktop.push([window], message);
  });
}

/** Menu and accelerator commands go to the focused window. */
export function sendMenuCommand(
  desktop: Pick<Desktop, "push">,
  windows: ApplicationWindows,
  name: MenuCommandName,
): void {
  const window = [...windows.all].find((candidate) => candidate.isFocused) ?? windows.main;
  if (window) sendCommand(desktop, window, name);
}
