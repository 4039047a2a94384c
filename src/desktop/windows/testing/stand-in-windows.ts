/*
 * Gives tests the desktop layer with scripted Win32 functions in place of Windows. Direct and
 * asynchronous calls reach the same functions, and the message window is an emitter that the test
 * feeds through send. The result combines the desktop with its folders, dispose and send.
 */
import { Emitter } from "../../../shared/emitter.ts";
import { bindFunctions, type Win32Calls } from "../win32/functions.ts";
import type { MessageName, MessageWindow } from "../win32/message-window.ts";
import type { Win32 } from "../win32/win32.ts";
import { createWindows } from "../windows.ts";

/** Windows with the given functions. All others fail, which they report as 0. */
export async function standInWindows(functions: Partial<Win32Calls>, env: NodeJS.ProcessEnv = {}) {
  const call = bindFunctions((_library, name) => (...args) => {
    // Looked up at each call. A function that is absent or returns undefined gives 0, while
    // GetSystemMetrics: () => 8 gives 8.
    const given = Reflect.get(functions, name);
    return Number(given?.(...args) ?? 0);
  });
  // The wrapper is async, so a throw in a given function becomes a rejected promise.
  const callAsync = bindFunctions<Promise<number>>(
    (_library, name) =>
      async (...args) =>
        Reflect.get(call, name)(...args),
  );
  const win32: Win32 = { call, callAsync, addressOf: () => 1n, read: () => Buffer.alloc(0), write() {} };
  const messages = new Emitter<[MessageName, number, number]>();
  const window: MessageWindow = {
    handle: 1,
    call: callAsync,
    on: (wanted, listener) =>
      messages.subscribe((name, wParam, lParam) => {
        if (name === wanted) listener(wParam, lParam);
      }),
    dispose: () => messages.clear(),
  };
  const system = createWindows(win32, async () => window);
  const folders = system.folders("App", env);
  const services = await system.openServices({
    name: "App",
    folders,
    env,
    startCommand: ["a.exe"],
    runRole() {},
  });
  return { ...services.desktop, folders, dispose: services.dispose, send: messages.emit };
}
