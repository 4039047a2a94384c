import { once } from "node:events";
import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import { Emitter, type Unsubscribe } from "../../../shared/emitter.ts";
import { bindFunctions, type Win32Calls, win32Functions } from "./functions.ts";
import { type LoopEvent, type LoopRequest, type LoopSettings, messageLoopSource } from "./message-loop.ts";
import type { Win32 } from "./win32.ts";

export type MessageName = "hotKey" | "trayIcon" | "settingChanged" | "taskbarCreated";

/** An invisible window, to which Windows reports hot keys, clicks on tray icons and changed settings. */
export interface MessageWindow {
  readonly handle: number;
  /** On the window's thread, as hot keys, menus and the clipboard demand. Buffers are passed as copies. */
  readonly call: Win32Calls<Promise<number>>;
  on(name: MessageName, listener: (wParam: number, lParam: number) => void): Unsubscribe;
  dispose(): void;
}

/** WM_APP and the one after it. */
const requestMessage = 0x8000;
export const trayIconMessage = 0x8001;
const closeMessage = 0x10;

/** The window has a thread of its own: Node's event loop takes no messages, and an open menu would block it. */
export async function openMessageWindow({ call }: Win32): Promise<MessageWindow> {
  const messages = {
    hotKey: 0x312,
    trayIcon: trayIconMessage,
    settingChanged: 0x1a,
    taskbarCreated: call.RegisterWindowMessageW("TaskbarCreated"),
  };
  const workerData: LoopSettings = {
    koffiPath: createRequire(import.meta.url).resolve("koffi"),
    functions: win32Functions.user32,
    requestMessage,
    closeMessage,
    reported: Object.values(messages),
  };
  const worker = new Worker(messageLoopSource, { eval: true, workerData, execArgv: [] });
  const [handle]: number[] = await once(worker, "message");
  if (!handle) throw new Error("Windows refused the application a window");

  const events = new Emitter<[message: number, wParam: number, lParam: number]>();
  const waiting = new Map<number, (result: number) => void>();
  let lastId = 0;
  let isOpen = true;
  const settle = (id: number, result: number) => {
    waiting.get(id)?.(result);
    waiting.delete(id);
    if (waiting.size === 0) worker.unref();
  };
  worker.on("message", (event: LoopEvent) => {
    if ("id" in event) settle(event.id, event.result);
    else events.emit(event.message, event.wParam, event.lParam);
  });
  worker.on("error", (error) => console.error("Shortcuts and tray icons have stopped working.", error));
  // Without the window every call fails, which these functions report as 0.
  worker.on("exit", () => {
    isOpen = false;
    for (const id of [...waiting.keys()]) settle(id, 0);
  });
  worker.unref();

  // The process can't exit while that thread is inside a call, so it is told synchronously.
  const dispose = () => {
    process.off("exit", dispose);
    if (isOpen) call.SendMessageTimeoutW(handle, closeMessage, 0, 0, 0, 1_000, null);
    isOpen = false;
  };
  process.on("exit", dispose);

  return {
    handle,
    call: bindFunctions((_library, name) => async (...args) => {
      if (!isOpen) return 0;
      const request: LoopRequest = { id: ++lastId, name, args };
      const result = new Promise<number>((resolve) => waiting.set(request.id, resolve));
      worker.ref();
      worker.postMessage(request);
      call.PostMessageW(handle, requestMessage, 0, 0);
      return result;
    }),
    on: (name, listener) =>
      events.subscribe((message, wParam, lParam) => {
        if (message === messages[name]) listener(wParam, lParam);
      }),
    dispose,
  };
}
