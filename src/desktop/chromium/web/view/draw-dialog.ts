import type { createElement } from "../../dialogs/page-elements.ts";
import type { SendToShell, ShownDialog } from "./view-messages.ts";

/**
 * Draws a page's alert, confirm or prompt inside the view: as a modal window, a page that asks in a loop
 * would lock the whole application. It is serialised into the window and may use nothing but its arguments.
 */
export function drawDialog(dialog: ShownDialog, create: typeof createElement, send: SendToShell) {
  const { id, site, message, defaultText } = dialog;
  const input =
    defaultText === undefined ? undefined : create("input", { value: defaultText, ariaLabel: message });
  const answer = (isAccepted: boolean) => send({ kind: "dialog", id, isAccepted, text: input?.value });
  const accept = create(
    "button",
    { type: "button", className: "primary", onclick: () => answer(true) },
    dialog.accept,
  );
  const cancel = dialog.cancel
    ? [create("button", { type: "button", onclick: () => answer(false) }, dialog.cancel)]
    : [];
  const form = create(
    "form",
    { role: "alertdialog", ariaLabel: site },
    create("strong", {}, site),
    create("p", { dir: "auto" }, message),
    ...(input ? [input] : []),
    create("div", { className: "buttons" }, ...cancel, accept),
  );
  form.onkeydown = (event) => {
    event.stopPropagation();
    const isAccepted = event.key === "Enter" && event.target === input && !event.isComposing;
    if (!isAccepted && event.key !== "Escape") return;
    event.preventDefault();
    answer(isAccepted);
  };
  input?.select();
  return { element: create("div", { className: "backdrop" }, form), focused: input ?? accept };
}
