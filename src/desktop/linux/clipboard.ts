import type { X11Event } from "x11";
import type { Desktop } from "../desktop.ts";
import type { X11Display } from "./x11-display.ts";

const answerMs = 2_000;
const propertyChange = 1 << 22;
/** Requests to the server are limited in size, properties are not. */
const pieceBytes = 200_000;
const wholeProperty = 0x1fffffff;

/**
 * The text that people copy and paste. On X11 nobody keeps it but the program that it was copied in:
 * others ask that program, as long as it runs.
 * https://www.x.org/releases/X11R7.7/doc/xorg-docs/icccm/icccm.html#Peer_to_Peer_Communication_by_Means_of_Selections
 */
export function openClipboard(display: X11Display | undefined): Desktop["clipboard"] {
  if (display === undefined) return { readText: refuse, writeText: refuse };
  const { client, root } = display;
  const window = client.AllocID();
  display.tell(() =>
    client.CreateWindow(window, root, 0, 0, 1, 1, 0, 0, 0, 0, { eventMask: propertyChange }),
  );
  const clipboard = display.atom("CLIPBOARD");
  const property = display.atom("_CLIPBOARD_TEXT");
  const textType = display.atom("UTF8_STRING");
  let ownText: Buffer | undefined;
  let lastRead: Promise<unknown> = Promise.resolve();

  display.onEvent("SelectionClear", ({ owner, selection }) => {
    if (owner === window && selection === clipboard) ownText = undefined;
  });
  display.onEvent("SelectionRequest", (request) => {
    if (request.owner === window && request.selection === clipboard) display.tell(() => answer(request));
  });

  const answer = ({ requestor, selection, target, property: wanted, time }: SelectionRequest) => {
    // Old programs name no property and mean the one that is called like what they want.
    const place = wanted || target;
    const isText = target === textType || target === display.atom("text/plain;charset=utf-8");
    const isKnown = ownText !== undefined && (isText || target === display.atom("TARGETS"));
    if (isKnown && isText) writeInPieces(requestor, place, target, ownText ?? Buffer.alloc(0));
    else if (isKnown) {
      const kinds = [display.atom("TARGETS"), textType, display.atom("text/plain;charset=utf-8")];
      client.ChangeProperty(0, requestor, place, display.atom("ATOM"), 32, kinds);
    }
    const done = {
      name: "SelectionNotify",
      requestor,
      selection,
      target,
      property: isKnown ? place : 0,
      time,
    };
    client.SendEvent(requestor, 0, 0, { ...done, seq: 0 });
  };
  const writeInPieces = (requestor: number, place: number, type: number, text: Buffer) => {
    client.ChangeProperty(0, requestor, place, type, 8, text.subarray(0, pieceBytes));
    for (let at = pieceBytes; at < text.length; at += pieceBytes) {
      client.ChangeProperty(2, requestor, place, type, 8, text.subarray(at, at + pieceBytes));
    }
  };

  const next = <Name extends X11Event["name"]>(
    name: Name,
    isWanted: (event: Extract<X11Event, { name: Name }>) => boolean,
  ) =>
    new Promise<Extract<X11Event, { name: Name }>>((resolve, reject) => {
      const timer = setTimeout(() => {
        stop();
        reject(new Error("The program that has the copied text does not answer"));
      }, answerMs);
      const stop = display.onEvent(name, (event) => {
        if (!isWanted(event)) return;
        clearTimeout(timer);
        stop();
        resolve(event);
      });
    });
  const takeProperty = () =>
    display.ask<{ readonly type: number; readonly data: Buffer }>((reply) =>
      client.GetProperty(1, window, property, 0, 0, wholeProperty, reply),
    );
  const read = async (): Promise<string> => {
    const owner = await display.ask<number>((reply) => client.GetSelectionOwner(clipboard, reply));
    if (owner === 0) return "";
    if (owner === window) return ownText?.toString() ?? "";
    const answered = next("SelectionNotify", ({ requestor }) => requestor === window);
    display.tell(() => client.ConvertSelection(window, clipboard, textType, property, 0));
    // Something else than text was copied.
    if ((await answered).property === 0) return "";
    const isNewPiece = (event: { atom: number; state: number }) =>
      event.atom === property && event.state === 0;
    let nextPiece = next("PropertyNotify", isNewPiece);
    nextPiece.catch(() => {});
    const { type, data } = await takeProperty();
    if (type !== display.atom("INCR")) return data.toString();
    // Large texts come in pieces, each when the one before was taken; an empty one is the last.
    const pieces: Buffer[] = [];
    for (;;) {
      await nextPiece;
      nextPiece = next("PropertyNotify", isNewPiece);
      nextPiece.catch(() => {});
      const piece = await takeProperty();
      if (piece.data.length === 0) return Buffer.concat(pieces).toString();
      pieces.push(piece.data);
    }
  };

  return {
    readText() {
      const reading = lastRead.then(read);
      lastRead = reading.catch(() => {});
      return reading;
    },
    async writeText(text) {
      ownText = Buffer.from(text);
      display.tell(() => client.SetSelectionOwner(window, clipboard, 0));
    },
  };
}

type SelectionRequest = Extract<X11Event, { name: "SelectionRequest" }>;

async function refuse(): Promise<never> {
  throw new Error("This desktop has no clipboard");
}
