import type { Modifier } from "../../../web-pages.ts";
import type { PersonInput, SendToShell } from "./view-messages.ts";

/**
 * Forwards mouse events on the picture and key events in the hidden field to the shell. It is serialised into
 * the window and may use nothing but its arguments.
 */
export function captureInput(
  canvas: HTMLCanvasElement,
  field: HTMLTextAreaElement,
  scale: () => number,
  sendToShell: SendToShell,
): void {
  const send = (input: PersonInput) => sendToShell({ kind: "input", input });
  const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent) =>
    [altKey && "alt", ctrlKey && "control", metaKey && "meta", shiftKey && "shift"].filter(
      Boolean,
    ) as Modifier[];

  const sendMouse = (type: (PersonInput & { kind: "mouse" })["type"], event: MouseEvent) => {
    const { left, top } = canvas.getBoundingClientRect();
    send({
      kind: "mouse",
      type,
      x: (event.clientX - left) / scale(),
      y: (event.clientY - top) / scale(),
      button: event.button,
      buttons: event.buttons,
      clickCount: type === "mousePressed" || type === "mouseReleased" ? event.detail : 0,
      modifiers: modifiersOf(event),
      ...(event instanceof WheelEvent && { deltaX: event.deltaX, deltaY: event.deltaY }),
    });
  };
  // A drag goes on outside of the picture.
  canvas.onpointerdown = ({ pointerId }) => canvas.setPointerCapture(pointerId);
  canvas.onmousedown = (event) => {
    event.preventDefault();
    // The input method shows its candidates at the field.
    Object.assign(field.style, { left: `${canvas.offsetLeft + event.offsetX}px`, top: `${event.offsetY}px` });
    field.focus({ preventScroll: true });
    sendMouse("mousePressed", event);
  };
  canvas.onmouseup = (event) => {
    // The mouse's back button is not meant for the window's own history.
    event.preventDefault();
    sendMouse("mouseReleased", event);
  };
  canvas.onmousemove = (event) => sendMouse("mouseMoved", event);
  canvas.onmouseleave = (event) => sendMouse("mouseMoved", event);
  canvas.addEventListener("wheel", (event) => sendMouse("mouseWheel", event), { passive: true });

  let cameFrom: EventTarget | null = null;
  field.onfocus = ({ relatedTarget }) => {
    if (relatedTarget instanceof HTMLElement && relatedTarget.getRootNode() === document)
      cameFrom = relatedTarget;
  };
  const onKey = (event: KeyboardEvent) => {
    const { key, code, keyCode, location, repeat, ctrlKey, metaKey, shiftKey, altKey } = event;
    // The window's own listeners must not react to the page's Escape or Enter.
    event.stopPropagation();
    const isComposing = event.isComposing || key === "Dead" || key === "Process" || keyCode === 229;
    const isCommand = (ctrlKey || metaKey) && !altKey;
    const isClipboardKey =
      (isCommand && [67, 86, 88].includes(keyCode) && (!shiftKey || keyCode === 86)) ||
      (key === "Insert" && (shiftKey || ctrlKey));
    // The window's menu cuts, copies and pastes with a key event that names no key.
    const isMenuCommand = key === "" || key === "Unidentified";
    // These come back as composition and clipboard events.
    if (isComposing || isClipboardKey || isMenuCommand) return;
    event.preventDefault();
    // Tab belongs to the page, so the keyboard needs another way out. Browsers use this key.
    if (key === "F6") {
      field.blur();
      if (cameFrom instanceof HTMLElement) cameFrom.focus();
      return;
    }
    const hasAltGraph = event.getModifierState("AltGraph");
    const stroke = {
      key,
      code,
      keyCode,
      location,
      isRepeat: repeat,
      hasAltGraph,
      modifiers: modifiersOf(event),
    };
    send({ kind: "key", direction: event.type === "keydown" ? "down" : "up", stroke });
  };
  field.onkeydown = onKey;
  field.onkeyup = onKey;

  field.addEventListener("compositionupdate", ({ data }) => send({ kind: "composition", text: data }));
  field.addEventListener("compositionend", ({ data }) => {
    field.value = "";
    send({ kind: data === "" ? "composition" : "text", text: data });
  });
  field.onbeforeinput = (event) => {
    if (event.isComposing) return;
    event.preventDefault();
    if (event.inputType === "insertText" && event.data) send({ kind: "text", text: event.data });
  };
  field.onpaste = (event) => {
    event.preventDefault();
    event.stopPropagation();
    const text = event.clipboardData?.getData("text/plain");
    if (text) send({ kind: "paste", text });
  };
  field.oncopy = () => send({ kind: "copy" });
  field.oncut = () => send({ kind: "cut" });
}
