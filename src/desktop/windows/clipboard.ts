/*
 * Reads, writes and lends the clipboard through one message window. Operations wait their turn in
 * a queue and touch the clipboard only while they hold it open. Lending copies the formats that
 * are plain bytes, puts the text in their place, closes the clipboard for the paste, and then
 * writes the copies back. That last step relies on emptying the clipboard, which makes the window
 * its owner.
 */
import { setTimeout as wait } from "node:timers/promises";
import { createQueue } from "../../shared/queue.ts";
import type { Clipboard } from "../desktop.ts";
import type { MessageWindow } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";

/** What was copied, by format. */
type Content = ReadonlyMap<number, Buffer>;

const unicodeText = 13;
const movableMemory = 2;

/** Bitmaps, palettes, metafiles and private formats are handles, not bytes. A bitmap is on offer as bytes too. */
const isBytes = (format: number) => ![2, 3, 9, 14].includes(format) && (format < 0x80 || format >= 0x400);

export function openClipboard({ call, read, write }: Win32, window: MessageWindow): Clipboard {
  const enqueue = createQueue();
  const whileOpen = async <Result>(use: () => Promise<Result>): Promise<Result> => {
    // Programs that watch the clipboard hold it for a moment after each change.
    for (let tries = 0; !(await window.call.OpenClipboard(window.handle)); tries++) {
      // The first try and 100 more, 20 ms apart, come to about two seconds.
      if (tries === 100) throw new Error("Another program keeps the clipboard open");
      await wait(20);
    }
    try {
      return await use();
    } finally {
      await window.call.CloseClipboard();
    }
  };
  const readFormat = async (format: number) => {
    const memory = await window.call.GetClipboardData(format);
    const address = memory && call.GlobalLock(memory);
    if (!address) return undefined;
    // The block can be larger than the data stored in it, so readText cuts the text at its first
    // zero.
    const bytes = read(address, call.GlobalSize(memory));
    call.GlobalUnlock(memory);
    return bytes;
  };
  const readAll = async (): Promise<Content> => {
    const content = new Map<number, Buffer>();
    const { EnumClipboardFormats: next } = window.call;
    // Zero starts the enumeration and also ends it. The map keeps this order, so a restore offers
    // the formats in the same one.
    for (let format = await next(0); format !== 0; format = await next(format)) {
      const bytes = isBytes(format) ? await readFormat(format) : undefined;
      if (bytes) content.set(format, bytes);
    }
    return content;
  };
  const replace = async (content: Content) => {
    await window.call.EmptyClipboard();
    for (const [format, bytes] of content) {
      const memory = call.GlobalAlloc(movableMemory, bytes.length);
      const address = memory && call.GlobalLock(memory);
      if (address) write(address, bytes);
      call.GlobalUnlock(memory);
      // Once this succeeds the memory belongs to Windows and must not be freed here. After a
      // failure it is still ours.
      if (address && (await window.call.SetClipboardData(format, memory))) continue;
      call.GlobalFree(memory);
      throw new Error("The clipboard could not be written");
    }
  };
  const asContent = (text: string): Content => new Map([[unicodeText, Buffer.from(`${text}\0`, "utf16le")]]);

  return {
    readText: () =>
      enqueue(
        async () =>
          (await whileOpen(() => readFormat(unicodeText)))?.toString("utf16le").split("\0")[0] ?? "",
      ),
    writeText: (text) => enqueue(() => whileOpen(() => replace(asContent(text)))),
    lendText: (text, paste) =>
      enqueue(async () => {
        const saved = await whileOpen(readAll);
        // A failed paste still brings the old content back, and its error reaches the caller.
        try {
          await whileOpen(() => replace(asContent(text)));
          await paste();
        } finally {
          // Unless the person has copied something newer meanwhile.
          if (call.GetClipboardOwner() === window.handle) await whileOpen(() => replace(saved));
        }
      }),
  };
}
