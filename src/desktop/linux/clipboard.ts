import { setTimeout as wait } from "node:timers/promises";
import type { Property, X11Event } from "x11";
import { Emitter } from "../../shared/emitter.ts";
import { createQueue } from "../../shared/queue.ts";
import type { Desktop } from "../desktop.ts";
import { withoutClipboard } from "../unavailable.ts";
import type { X11Display } from "./x11-display.ts";

const answerMs = 2_000;
const propertyChange = 1 << 22;
/** Requests to the server are limited in size, properties are not. */
const pieceBytes = 200_000;
const wholeProperty = 0x1fffffff;
/** Targets that are commands or facts about the selection, not forms of its content. */
const nonContent = [
  "TARGETS",
  "TIMESTAMP",
  "MULTIPLE",
  "SAVE_TARGETS",
  "DELETE",
  "INSERT_SELECTION",
  "INSERT_PROPERTY",
] as const;

/** What was copied, in each of its forms. The key is the form's atom. */
type Content = ReadonlyMap<number, Property>;

class SilentOwnerError extends Error {}

/**
 * The X11 clipboard. The content is held by the program that copied it, and others request it from that
 * program for as long as it runs.
 * https://www.x.org/releases/X11R7.7/doc/xorg-docs/icccm/icccm.html#Peer_to_Peer_Communication_by_Means_of_Selections
 */
export function openClipboard(display: X11Display | undefined): Desktop["clipboard"] {
  if (display === undefined) return withoutClipboard;
  const { client, root } = display;
  const window = client.AllocID();
  display.post(() =>
    client.CreateWindow(window, root, 0, 0, 1, 1, 0, 0, 0, 0, { eventMask: propertyChange }),
  );
  const clipboard = display.atom("CLIPBOARD");
  const property = display.atom("_CLIPBOARD_TEXT");
  const targets = display.atom("TARGETS");
  const textType = display.atom("UTF8_STRING");
  let own: Content = new Map();
  const fetched = new Emitter();
  const enqueue = createQueue();

  display.onEvent("SelectionRequest", (request) => {
    if (request.owner === window && request.selection === clipboard) display.post(() => answer(request));
  });

  const answer = ({ requestor, selection, target, property: wanted, time }: SelectionRequest) => {
    // Obsolete clients name no property; the target then serves as the property.
    const place = wanted || target;
    const form = own.get(target);
    if (form) writeInPieces(requestor, place, form);
    else if (target === targets) {
      client.ChangeProperty(0, requestor, place, display.atom("ATOM"), 32, [targets, ...own.keys()]);
    }
    const done = {
      name: "SelectionNotify",
      requestor,
      selection,
      target,
      property: form || target === targets ? place : 0,
      time,
    };
    client.SendEvent(requestor, 0, 0, { ...done, seq: 0 });
    if (form) fetched.emit();
  };
  const writeInPieces = (requestor: number, place: number, { type, format, data }: Property) => {
    client.ChangeProperty(0, requestor, place, type, format, data.subarray(0, pieceBytes));
    for (let at = pieceBytes; at < data.length; at += pieceBytes) {
      client.ChangeProperty(2, requestor, place, type, format, data.subarray(at, at + pieceBytes));
    }
  };

  const next = <Name extends X11Event["name"]>(
    name: Name,
    isWanted: (event: Extract<X11Event, { name: Name }>) => boolean,
  ) =>
    new Promise<Extract<X11Event, { name: Name }>>((resolve, reject) => {
      const timer = setTimeout(() => {
        stop();
        reject(new SilentOwnerError("The program that has the copied text does not answer"));
      }, answerMs);
      const stop = display.onEvent(name, (event) => {
        if (!isWanted(event)) return;
        clearTimeout(timer);
        stop();
        resolve(event);
      });
    });
  const takeProperty = () =>
    display.ask<Property>((reply) => client.GetProperty(1, window, property, 0, 0, wholeProperty, reply));
  const readOwner = () => display.ask<number>((reply) => client.GetSelectionOwner(clipboard, reply));

  /** Returns undefined when the owner doesn't have that form. */
  const convert = async (target: number): Promise<Property | undefined> => {
    const answered = next("SelectionNotify", ({ requestor }) => requestor === window);
    display.post(() => client.ConvertSelection(window, clipboard, target, property, 0));
    if ((await answered).property === 0) return undefined;
    const isNewPiece = (event: { atom: number; state: number }) =>
      event.atom === property && event.state === 0;
    let nextPiece = next("PropertyNotify", isNewPiece);
    nextPiece.catch(() => {});
    const whole = await takeProperty();
    if (whole.type !== display.atom("INCR")) return whole.type === 0 ? undefined : whole;
    // Large contents come in pieces, each when the one before was taken; an empty one is the last.
    const pieces: Buffer[] = [];
    for (;;) {
      await nextPiece;
      nextPiece = next("PropertyNotify", isNewPiece);
      nextPiece.catch(() => {});
      const piece = await takeProperty();
      if (piece.data.length === 0) return { ...piece, data: Buffer.concat(pieces) };
      pieces.push(piece.data);
    }
  };

  const save = async (): Promise<Content> => {
    if ((await readOwner()) === window) return own;
    const saved = new Map<number, Property>();
    try {
      const list = (await convert(targets))?.data ?? Buffer.alloc(0);
      for (let at = 0; at + 4 <= list.length; at += 4) {
        const target = list.readUInt32LE(at);
        if (saved.has(target) || nonContent.some((name) => display.atom(name) === target)) continue;
        const form = await convert(target);
        if (form) saved.set(target, form);
      }
    } catch (error) {
      // What a hung program doesn't hand over, the person couldn't paste either.
      if (!(error instanceof SilentOwnerError)) throw error;
    }
    return saved;
  };
  const offer = async (content: Content) => {
    own = content;
    display.post(() => client.SetSelectionOwner(content.size > 0 ? window : 0, clipboard, 0));
    await readOwner();
  };
  const asContent = (text: string): Content => {
    const data = Buffer.from(text);
    const types = [textType, display.atom("text/plain;charset=utf-8")];
    return new Map(types.map((type) => [type, { type, format: 8, data }]));
  };

  return {
    readText: () =>
      enqueue(async () => {
        const form = (await readOwner()) === window ? own.get(textType) : await convert(textType);
        return form?.data.toString() ?? "";
      }),
    writeText: (text) => enqueue(() => offer(asContent(text))),
    lendText: (text, paste) =>
      enqueue(async () => {
        const saved = await save();
        let stopWatching = () => {};
        const wasFetched = new Promise<void>((resolve) => {
          stopWatching = fetched.subscribe(resolve);
        });
        try {
          await offer(asContent(text));
          await paste();
          // A slow program would otherwise paste what the person had copied.
          const isPasted = await Promise.race([
            wasFetched.then(() => true),
            wait(answerMs, false, { ref: false }),
          ]);
          if (!isPasted) throw new Error("No program took the text: no field has the focus, or it hangs");
        } finally {
          stopWatching();
          // Unless the person has copied something newer meanwhile.
          if ((await readOwner()) === window) await offer(saved);
        }
      }),
  };
}

type SelectionRequest = Extract<X11Event, { name: "SelectionRequest" }>;
