import type { Desktop, DesktopWindow } from "../../../desktop/desktop.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface Question {
  readonly message: string;
  readonly detail: string;
  /** The button that says yes. */
  readonly button: string;
  /** The button that says no; "Cancel" unless given. */
  readonly cancelButton?: string;
}

/** Returns "no-window" if there is no main window to ask in, which must be treated as a refusal. */
export type Confirm = (question: Question) => Promise<"yes" | "no" | "no-window">;

/** Shows a warning that neither Return nor Escape confirms, and that no page can answer. */
export const createConfirm =
  (desktop: Pick<Desktop, "showMessage">, mainWindow: () => DesktopWindow | undefined): Confirm =>
  async ({ message, detail, button, cancelButton = translate("core.main.dialogs.cancel") }) => {
    const window = mainWindow();
    if (!window?.isOpen) return "no-window";
    const pressed = await desktop.showMessage({
      window,
      kind: "warning",
      message,
      detail,
      buttons: [button, cancelButton],
      defaultIndex: 1,
      cancelIndex: 1,
    });
    return pressed === 0 ? "yes" : "no";
  };

/** `occasion` says why full access is asked for. */
export async function confirmFullAccess(confirm: Confirm, occasion: string): Promise<boolean> {
  const answer = await confirm({
    message: translate("core.main.dialogs.fullAccessTitle"),
    detail: `${occasion}\n\n${translate("core.main.dialogs.fullAccessBody")}`,
    button: translate("core.main.dialogs.fullAccessAllow"),
  });
  return answer === "yes";
}
