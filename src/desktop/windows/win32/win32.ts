import { promisify } from "node:util";
import koffi from "koffi";
import { bindFunctions, type Win32Calls } from "./functions.ts";

/** Access to the Win32 API. Structures are buffers with the layout that they have in a 64-bit process. */
export interface Win32 {
  /** On the main thread, for functions that return at once. */
  readonly call: Win32Calls;
  /** On a thread of the pool, for functions that wait for another program or for the disk. */
  readonly callAsync: Win32Calls<Promise<number>>;
  /** For a pointer inside a structure. The caller keeps the buffer alive while Windows uses it. */
  addressOf(bytes: Buffer): bigint;
  read(address: number, length: number): Buffer;
  write(address: number, bytes: Uint8Array): void;
}

export function loadWin32(): Win32 {
  const bind = (library: string, name: string, [result = "", ...parameters]: readonly string[]) =>
    koffi.load(`${library}.dll`).func(name, result, parameters);
  const view = (address: number, length: number) => new Uint8Array(koffi.view(BigInt(address), length));
  return {
    call: bindFunctions<number>(bind),
    callAsync: bindFunctions((...declaration) => {
      const run = promisify(bind(...declaration).async);
      return (...args): Promise<number> => run(...args);
    }),
    addressOf: (bytes) => koffi.address(bytes),
    read: (address, length) => (length === 0 ? Buffer.alloc(0) : Buffer.from(view(address, length))),
    write(address, bytes) {
      if (bytes.length > 0) view(address, bytes.length).set(bytes);
    },
  };
}
