import { callAsText, expression } from "../../../../shared/call-as-text.ts";
import { createElement } from "../../dialogs/page-elements.ts";
import { captureInput } from "./capture-input.ts";
import { drawDialog } from "./draw-dialog.ts";
import { drawList } from "./draw-list.ts";
import type { ViewMessage, ViewState } from "./view-messages.ts";
import { viewStyle } from "./view-style.ts";

export const viewBinding = "tellShell";

const parts = { create: createElement, captureInput, drawDialog, drawList };

/** Runs in an isolated world of the window, so that the window's own scripts can't call what it calls. */
export function viewProgram(feedPath: string): string {
  return callAsText(runView, expression(viewBinding), { feedPath, style: viewStyle }, parts);
}

export const renderScript = (state: ViewState | undefined): string => `render(${JSON.stringify(state)})`;

function runView(
  callShell: (text: string) => void,
  { feedPath, style }: { readonly feedPath: string; readonly style: string },
  { create, captureInput, drawDialog, drawList }: typeof parts,
): void {
  const send = (message: ViewMessage) => callShell(JSON.stringify(message));
  const canvas = create("canvas");
  // Holds the focus, so that the keyboard and the input method work as in any text field.
  const field = create("textarea", { spellcheck: false, autocapitalize: "off", autocomplete: "off" });
  const host = document.createElement("shell-web-view");
  // The window's menu bar gives the focus back to the element that had it, which from outside is the host.
  const shadow = host.attachShadow({ mode: "open", delegatesFocus: true });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  shadow.adoptedStyleSheets = [sheet];
  shadow.append(canvas, field);

  let state: ViewState | undefined;
  let overlay: { readonly id: number; readonly element: HTMLElement } | undefined;
  /** CSS pixels of the window for each pixel of the page. */
  let scale = 1;
  let leftOffset = 0;
  captureInput(canvas, field, () => scale, send);

  const showOverlay = ({ dialog, list, area }: ViewState) => {
    const id = dialog?.id ?? list?.id;
    if (id === overlay?.id) return;
    const hadFocus = shadow.activeElement !== null;
    overlay?.element.remove();
    overlay = undefined;
    const drawn = dialog
      ? drawDialog(dialog, create, send)
      : list && drawList(list, { scale, leftOffset, area }, create, send);
    if (drawn && id !== undefined) {
      overlay = { id, element: drawn.element };
      shadow.append(drawn.element);
    }
    field.inert = drawn !== undefined;
    // A page must not take the keyboard from someone who is writing elsewhere in the window.
    if (hadFocus) (drawn?.focused ?? field).focus();
  };

  let leaving: number | undefined;
  const render = (next: ViewState | undefined) => {
    state = next;
    clearTimeout(leaving);
    if (!state) {
      // When only the tab changes, the view is back within a moment and should not lose the focus.
      leaving = window.setTimeout(() => host.remove(), 30);
      return;
    }
    const { area, zoom, pageSize } = state;
    // An emulated device keeps its size, unless the area has become too small for it.
    scale = Math.min(1 / zoom, (area.width + 1) / pageSize.width, (area.height + 1) / pageSize.height);
    leftOffset = Math.max(0, Math.floor((area.width - pageSize.width * scale) / 2));
    Object.assign(host.style, {
      left: `${area.x}px`,
      top: `${area.y}px`,
      width: `${area.width}px`,
      height: `${area.height}px`,
    });
    Object.assign(canvas.style, {
      left: `${leftOffset}px`,
      width: `${pageSize.width * scale}px`,
      height: `${pageSize.height * scale}px`,
      cursor: state.cursor,
    });
    canvas.hidden = state.isBlank;
    host.toggleAttribute("data-formatting-keys", state.hasFormattingKeys);
    field.ariaLabel = state.label;
    if (!host.isConnected) document.documentElement.append(host);
    showOverlay(state);
  };
  Object.assign(globalThis, { render });

  /** The shell holds each response back until there is a new frame. An empty one clears the picture. */
  const drawFrames = async () => {
    const context = canvas.getContext("bitmaprenderer");
    let next = fetch(feedPath);
    for (let response = await next; response.ok; response = await next) {
      const frame = await response.blob();
      next = fetch(feedPath);
      const bitmap = frame.size > 0 ? await createImageBitmap(frame) : null;
      if (bitmap) Object.assign(canvas, { width: bitmap.width, height: bitmap.height });
      context?.transferFromImageBitmap(bitmap);
    }
    host.remove();
  };
  drawFrames().catch((error: unknown) => {
    // The request fails when the window's page goes away.
    if (!(error instanceof TypeError)) throw error;
  });
}
