/*
 * Shows a question with buttons in a dialog page and resolves to the index of the pressed one. The
 * host side passes the texts to the page and checks what comes back; `drawMessage` builds the
 * page, answers through `page.answer` and finally reports its measured height. Indexes refer to
 * the caller's order of buttons throughout, although the page shows them reversed.
 */
import type { MessageBox } from "../../desktop.ts";
import type { ChromiumShell } from "../chromium-shell.ts";
import { DialogKind, type DialogPage } from "./dialogs.ts";
import type { createElement } from "./page-elements.ts";

/**
 * The window is passed to `ask` separately and isn't part of what the page receives.
 */
type Question = Omit<MessageBox, "window">;

/** Returns the index of the pressed button, or `cancelIndex` when the box is closed in any other way. */
export function createMessageBoxes(shell: ChromiumShell): (message: MessageBox) => Promise<number> {
  const kind = new DialogKind(shell, "message", drawMessage);
  return async ({ window, ...question }) => {
    const title = question.message;
    // The height is provisional, as the page passes the measured one to `show`.
    const answer = await kind.ask({ window, title, width: 440, height: 200, question });
    // The answer is untyped, so it must be a number and an existing index. With two buttons, 0 and
    // 1 pass, while 2 or undefined gives `cancelIndex`.
    return typeof answer === "number" && answer in question.buttons ? answer : question.cancelIndex;
  };
}

/**
 * Runs inside the page, so it may use only its parameters and browser globals. That is why
 * `createElement` is handed in and imported merely as a type.
 */
async function drawMessage(page: DialogPage, create: typeof createElement): Promise<void> {
  const { kind, message, detail, buttons, defaultIndex, cancelIndex } = (await page.question()) as Question;
  const style = create("style", {
    textContent: `
      main { display: flex; gap: 14px; padding: 20px; }
      .text { flex: 1; min-width: 0; overflow-wrap: anywhere; user-select: text; }
      /* A scroll bar would narrow the text while the box is measured. */
      html { overflow: hidden; }
      /* In Arabic, too, a line that holds a command is read from the left. */
      h1, p { unicode-bidi: plaintext; }
      h1 { margin: 0; font-size: 15px; font-weight: 600; line-height: 1.35; }
      p { margin: 8px 0 0; overflow: auto; white-space: pre-wrap; color: var(--muted); }
      .buttons { padding: 0 20px 20px; }
      .sign {
        display: grid; place-items: center; flex: none; width: 32px; height: 32px; border-radius: 50%;
        background: var(--chosen); color: var(--accent); font-size: 17px; font-weight: 700;
      }
      .warning { background: var(--warning-soft); color: var(--warning); }
      .error { background: var(--error-soft); color: var(--error); }
    `,
  });
  const sign = create("span", { className: `sign ${kind}`, ariaHidden: "true" }, kind === "info" ? "i" : "!");
  // Strings are appended as text nodes, so markup in a message such as `<b>` is shown literally
  // and not parsed.
  const heading = create("h1", { id: "message" }, message);
  const text = create("p", { id: "detail" }, detail ?? "");
  // A long list of files must not push the buttons off the screen.
  text.style.maxHeight = `${Math.round(screen.availHeight * 0.5)}px`;
  // Every button except the cancelling one is styled as primary. A lone button is primary even
  // when it is also the cancelling one, as in a box with just "OK".
  const answers = buttons.map((label, index) => {
    const isYes = index !== cancelIndex || buttons.length === 1;
    return create("button", { className: isYes ? "primary" : "", onclick: () => page.answer(index) }, label);
  });
  // `toReversed` makes a copy, so `answers` keeps the caller's order and `defaultIndex` still
  // finds the right button below.
  const box = create(
    "div",
    { role: "alertdialog" },
    create("main", {}, sign, create("div", { className: "text" }, heading, detail ? text : "")),
    // The first button confirms. As in the rest of the interface it is placed last.
    create("div", { className: "buttons" }, ...answers.toReversed()),
  );
  box.setAttribute("aria-labelledby", "message");
  box.setAttribute("aria-describedby", "detail");
  document.head.append(style);
  document.body.append(box);
  // Focus works only on an element that is in the document, so this follows the append. An index
  // without a button leaves the focus alone.
  answers[defaultIndex]?.focus();
  window.addEventListener("keydown", (event) => {
    if (event.key === "Escape") page.answer(cancelIndex);
    // Ignore a key that is still held from before the box opened.
    if (event.repeat && event.key !== "Tab") event.preventDefault();
  });
  // Measured last, because the height depends on the styles and on all the texts being in place.
  page.show(box.offsetHeight);
}
