import type { Clipboard } from "../../../desktop/desktop.ts";
import type { Message } from "./connection.ts";

export type LendingClipboard = Pick<Clipboard, "lendText">;

/**
 * Answers the lines with which a helper borrows the clipboard. `{"lend":"BASE64"}` puts a text on it, and the answer
 * tells whether that worked. `{"lend":null}` ends the loan, and the answer tells whether a program has taken the
 * text. The end of the helper ends it too.
 */
export function lendClipboard(clipboard: LendingClipboard, helperEnded: Promise<void>) {
  let giveBack = () => {};
  let isPasted = Promise.resolve(false);
  const lend = (text: string) =>
    new Promise<boolean>((resolve) => {
      const isOver = new Promise<void>((end) => {
        giveBack = end;
      });
      const paste = () => {
        resolve(true);
        return Promise.race([isOver, helperEnded]);
      };
      isPasted = clipboard.lendText(text, paste).then(
        () => true,
        () => false,
      );
      void isPasted.then(resolve);
    });
  return ({ lend: text }: Message): Promise<boolean> => {
    if (typeof text === "string") return lend(Buffer.from(text, "base64").toString());
    giveBack();
    return isPasted;
  };
}
