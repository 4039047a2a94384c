import type { Secrets } from "../desktop.ts";
import type { Win32 } from "./win32/win32.ts";

const withoutDialogs = 1;

/** The Data Protection API, whose key Windows derives from the person's sign-in. */
export function openSecrets({ call, addressOf, read }: Win32): Secrets {
  /** Returns undefined when Windows refuses. */
  const transform = (run: typeof call.CryptProtectData, bytes: Buffer) => {
    // DATA_BLOB: a length and a pointer.
    const [input, output] = [Buffer.alloc(16), Buffer.alloc(16)];
    input.writeUInt32LE(bytes.length);
    input.writeBigUInt64LE(addressOf(bytes), 8);
    const isDone = run(input, null, null, null, null, withoutDialogs, output) !== 0;
    // This use also keeps the buffer alive during the call.
    bytes.fill(0);
    if (!isDone) return undefined;
    const address = Number(output.readBigUInt64LE(8));
    const result = read(address, output.readUInt32LE());
    call.LocalFree(address);
    return result;
  };
  // With a terminator, because Windows refuses empty data.
  const protect = (text: string) => transform(call.CryptProtectData, Buffer.from(`${text}\0`));
  const isAvailable = protect("") !== undefined;
  return {
    isAvailable,
    settled: Promise.resolve(),
    prepare: async () => isAvailable,
    encrypt(text) {
      const sealed = protect(text);
      if (!sealed) throw new Error("Windows could not protect the secret");
      return sealed;
    },
    decrypt(sealed) {
      const text = transform(call.CryptUnprotectData, Buffer.from(sealed));
      if (!text) throw new Error("These bytes were not sealed for this user of Windows");
      return text.toString("utf8", 0, text.length - 1);
    },
  };
}
