import type * as Threads from "node:worker_threads";
import type * as Koffi from "koffi";
import { callAsText, expression } from "../../../shared/call-as-text.ts";
import type { Win32Calls } from "./functions.ts";

export interface LoopSettings {
  readonly koffiPath: string;
  /** Those of user32. */
  readonly functions: Readonly<Record<string, readonly string[]>>;
  /** Announces a request on the thread's port. */
  readonly requestMessage: number;
  readonly closeMessage: number;
  /** The messages that are passed on to the main thread. */
  readonly reported: readonly number[];
}

export interface LoopRequest {
  readonly id: number;
  readonly name: string;
  readonly args: readonly unknown[];
}

/** What the thread posts after its first message, which is the handle of its window. */
export type LoopEvent =
  | { readonly id: number; readonly result: number }
  | { readonly message: number; readonly wParam: number; readonly lParam: number };

/** The program of the worker thread. */
export const messageLoopSource = callAsText(runMessageLoop, expression("require"));

function runMessageLoop(load: NodeJS.Require): void {
  const { parentPort, workerData, receiveMessageOnPort }: typeof Threads = load("node:worker_threads");
  const port = parentPort as Threads.MessagePort;
  const settings: LoopSettings = workerData;
  const koffi: typeof Koffi = load(settings.koffiPath);
  const user32 = koffi.load("user32.dll");
  const functions = Object.fromEntries(
    Object.entries(settings.functions).map(([name, [result = "", ...parameters]]) => [
      name,
      user32.func(name, result, parameters),
    ]),
  );
  const call = functions as unknown as Win32Calls;
  const post = (event: LoopEvent) => port.postMessage(event);

  let isOpen = true;
  // Requests are served in here so that they go on while a menu runs a loop of its own.
  const receive = (window: number, message: number, wParam: number, lParam: number): number => {
    if (message === settings.requestMessage) {
      const request: LoopRequest | undefined = receiveMessageOnPort(port)?.message;
      if (request) post({ id: request.id, result: functions[request.name]?.(...request.args) });
      return 0;
    }
    if (message === settings.closeMessage) {
      isOpen = false;
      call.EndMenu();
      call.PostMessageW(window, 0, 0, 0);
      return 0;
    }
    if (settings.reported.includes(message)) post({ message, wParam, lParam });
    return call.DefWindowProcW(window, message, wParam, lParam);
  };

  // Not a message-only window: those miss what is broadcast.
  const window = call.CreateWindowExW(0, "STATIC", "", 0, 0, 0, 0, 0, 0, 0, 0, null);
  const procedureType = koffi.pointer(koffi.proto("intptr", ["intptr", "uint", "intptr", "intptr"]));
  const procedure = koffi.register(receive, procedureType);
  const procedureIndex = -4;
  call.SetWindowLongPtrW(window, procedureIndex, Number(procedure));
  port.postMessage(window);

  const [anyInput, removeFromQueue] = [0x4ff, 1];
  const message = Buffer.alloc(48);
  while (window && isOpen) {
    if (call.PeekMessageW(message, 0, 0, 0, removeFromQueue)) call.DispatchMessageW(message);
    // With a limit, because Node can end a thread only between two calls.
    else if (isOpen) call.MsgWaitForMultipleObjects(0, null, 0, 2_000, anyInput);
  }
  call.DestroyWindow(window);
  koffi.unregister(procedure);
}
