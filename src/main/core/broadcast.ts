import type { CommandName, MenuCommandName, UpdateMessage } from "../../bridge/updates.ts";
import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import type { ApplicationWindows } from "./application-windows.ts";

export type Broadcast = (message: UpdateMessage) => void;

/** What the main process itself does after windows have been told. A service that is absent does nothing. */
export interface UpdateReactions {
  showComputerStep(text: string): void;
  /** Computer use may have hidden the windows, and the person has to see the request. */
  restoreOwnWindows(): void;
  tasksChanged(): void;
  followSchedules(message: UpdateMessage): void;
}

export const createBroadcast =
  (desktop: Pick<Desktop, "push">, windows: ApplicationWindows, reactions: UpdateReactions): Broadcast =>
  (message) => {
    const openWindows = [...windows.all].filter((window) => window.isOpen);
    // The whole thread goes out many times a second: a window that is behind needs only the latest.
    desktop.push(openWindows, message, {
      ...(message.type === "thread" && { replaces: `thread ${message.state.summary.id}` }),
    });

    if (message.type === "computer-step") reactions.showComputerStep(message.text);
    if (message.type === "approval") reactions.restoreOwnWindows();
    if (message.type === "thread" || message.type === "threads") reactions.tasksChanged();
    if (message.type === "thread" || message.type === "approval") reactions.followSchedules(message);
  };

/** Tells one window what to do, as soon as its page listens: it may have been opened just now. */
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

/** Commands of the menu and of accelerators are meant for the window in which the person is. */
export function sendMenuCommand(
  desktop: Pick<Desktop, "push">,
  windows: ApplicationWindows,
  name: MenuCommandName,
): void {
  const window = [...windows.all].find((candidate) => candidate.isFocused) ?? windows.main;
  if (window) sendCommand(desktop, window, name);
}
