/*
 * Passes a person's mouse, key, text and clipboard input on to a page as DevTools commands. One
 * promise chain keeps the input in order, a second one lets a single clipboard operation run at a
 * time. Mouse and key events hold up the input chain only until they are sent, while copy, cut and
 * paste hold it until their clipboard work is done. After a mouse release or Enter, the page's
 * clipboard is also collected a little later, outside the input chain.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { DevToolsError, type DevToolsSession, ignoreRefusal } from "../../devtools-pipe.ts";
import type { Connection } from "../chromium-web-page.ts";
import { keyEvent, modifierMask } from "../key-events.ts";
import type { PersonInput } from "./view-messages.ts";

/** A page's "Copy" button writes to the clipboard shortly after the click. */
const pageCopyMs = 150;
/** A page that has not taken a copy or paste by then is stuck, and must not hold up later input. */
const commandMs = 2_000;

const buttonNames = ["left", "middle", "right", "back", "forward"] as const;
const commandKeys = { copy: "c", cut: "x", paste: "v" } as const;

/** Sends the person's input to a page in order, and connects its clipboard with the desktop's. */
export class InputRelay {
  private readonly copyText: (text: string) => Promise<void>;
  private lastInput: Promise<void> = Promise.resolve();
  private lastClipboardUse: Promise<void> = Promise.resolve();

  constructor(copyText: (text: string) => Promise<void>) {
    this.copyText = copyText;
  }

  send(connection: Connection, input: PersonInput, pageScale: number): void {
    // The `catch` keeps the chain alive: on a rejected promise, `then` would skip all later input.
    this.lastInput = this.lastInput.then(() => this.dispatch(connection, input, pageScale)).catch(report);
  }

  private async dispatch(connection: Connection, input: PersonInput, pageScale: number): Promise<void> {
    const { session } = connection.target;
    switch (input.kind) {
      case "mouse": {
        // Not awaited, so a page that is slow to answer doesn't delay the next event.
        const sent = session.send("Input.dispatchMouseEvent", mouseEvent(input, pageScale));
        if (input.type === "mouseReleased") this.collectCopyAfter(sent, connection);
        else sent.catch(ignoreRefusal);
        return;
      }
      case "key": {
        const sent = session.send("Input.dispatchKeyEvent", keyEvent(input.direction, input.stroke));
        // Enter can press a focused "Copy" button just as a click does.
        if (input.direction === "up" && input.stroke.key === "Enter") this.collectCopyAfter(sent, connection);
        else sent.catch(ignoreRefusal);
        return;
      }
      case "text":
        return session.post("Input.insertText", { text: input.text });
      case "composition": {
        const { text } = input;
        return session.post("Input.imeSetComposition", {
          text,
          selectionStart: text.length,
          selectionEnd: text.length,
        });
      }
      case "paste":
        // Returned, so that input typed after the paste waits until the page has had its chance to
        // take the text.
        return this.withClipboard(() =>
          connection.browser.clipboard.lend(input.text, () => edit(session, "paste")),
        );
      default:
        // Copy and cut: the key press has to be handled, or time out, before the clipboard is
        // read.
        await edit(session, input.kind);
        return this.collectCopy(connection);
    }
  }

  private collectCopyAfter(sent: Promise<unknown>, connection: Connection): void {
    sent
      .then(() => wait(pageCopyMs, undefined, { ref: false }))
      .then(() => this.collectCopy(connection))
      .catch(report);
  }

  private collectCopy({ browser }: Connection): Promise<void> {
    return this.withClipboard(async () => {
      const text = await browser.clipboard.take();
      // An empty result leaves the desktop's clipboard as it was.
      if (text !== "") await this.copyText(text);
    });
  }

  private withClipboard(use: () => Promise<void>): Promise<void> {
    // Errors end in `report`, so the returned promise doesn't reject and the next use still gets
    // its turn.
    this.lastClipboardUse = this.lastClipboardUse.then(use).catch(report);
    return this.lastClipboardUse;
  }
}

function mouseEvent(
  input: PersonInput & { kind: "mouse" },
  pageScale: number,
): Protocol.Input.DispatchMouseEventRequest {
  const { type, buttons, clickCount, deltaX, deltaY } = input;
  // A press or release names the button that changed, so `button` 2 gives "right". Other events
  // name one that is held, left before right before middle: `buttons` 6, right and middle, gives
  // "right".
  const isButtonEvent = type === "mousePressed" || type === "mouseReleased";
  // A move that names no button ends a drag.
  const held = buttons & 1 ? "left" : buttons & 2 ? "right" : buttons & 4 ? "middle" : "none";
  // Dividing undoes the page's own zoom: at a `pageScale` of 0.5, an `x` of 100 becomes 200.
  return {
    type,
    x: input.x / pageScale,
    y: input.y / pageScale,
    button: isButtonEvent ? buttonNames[input.button] : held,
    buttons,
    clickCount,
    modifiers: modifierMask(input.modifiers),
    deltaX,
    deltaY,
  };
}

/** As a key press, because some editors listen for the keys and not for the clipboard event. */
async function edit(session: DevToolsSession, command: keyof typeof commandKeys): Promise<void> {
  const key = commandKeys[command];
  // The upper-case letter supplies both codes: "c" becomes `KeyC` and 67.
  const upper = key.toUpperCase();
  const modifier = process.platform === "darwin" ? "meta" : "control";
  const stroke = { key, code: `Key${upper}`, keyCode: upper.charCodeAt(0), modifiers: [modifier] } as const;
  const done = session.send("Input.dispatchKeyEvent", keyEvent("down", stroke)).catch(ignoreRefusal);
  // Sent without waiting for the key down to be answered, so a stuck page is not left without the
  // release.
  session.post("Input.dispatchKeyEvent", keyEvent("up", stroke));
  await Promise.race([done, wait(commandMs, undefined, { ref: false })]);
}

function report(error: unknown): void {
  // A command that DevTools refuses is dropped silently, other errors are logged, and neither is
  // thrown again.
  if (!(error instanceof DevToolsError)) console.error("Input could not be passed to a web page.", error);
}
