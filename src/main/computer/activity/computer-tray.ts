/*
 * Shows a tray icon whose menu names the current step and offers to stop or to open the app.
 * `setStep` may come before or after `show`, as the text is kept and goes into the menu once a
 * tray exists. `isWanted` carries the latest wish across the `await` in `show`.
 */
import type { Desktop, MenuEntry, Tray } from "../../../desktop/desktop.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface ComputerTrayOptions {
  readonly createTray: Desktop["createTray"];
  stop(): void;
  showApp(): void;
}

/** An icon of its own in the desktop's panel while agents use the computer, with their step and Stop. */
export class ComputerUseTray {
  private readonly options: ComputerTrayOptions;
  private tray: Tray | undefined;
  private isWanted = false;
  private step = "";

  constructor(options: ComputerTrayOptions) {
    this.options = options;
  }

  async show(): Promise<void> {
    this.isWanted = true;
    const { drawComputerTrayIcon } = await import("./tray-icon.ts");
    // `hide` may have run during the import. Without this check the icon would appear after it and
    // stay.
    if (!this.isWanted) return;
    this.tray ??= this.options.createTray({
      icon: drawComputerTrayIcon(),
      tooltip: translate("core.computerTray.tooltip"),
      onClick: this.options.showApp,
    });
    this.tray.setMenu(this.menu());
  }

  setStep(text: string): void {
    this.step = text;
    this.tray?.setMenu(this.menu());
  }

  hide(): void {
    this.isWanted = false;
    this.step = "";
    this.tray?.destroy();
    this.tray = undefined;
  }

  private menu(): readonly MenuEntry[] {
    const { stop, showApp } = this.options;
    // An empty step is dropped, so the menu then has one heading and no blank entry.
    const headings = [translate("core.computerTray.title"), this.step].filter(Boolean);
    return [
      ...headings.map((label): MenuEntry => ({ kind: "command", label, isDisabled: true, run() {} })),
      { kind: "separator" },
      { kind: "command", label: translate("core.computerTray.stop"), run: () => stop() },
      { kind: "command", label: translate("core.computerTray.show"), run: () => showApp() },
    ];
  }
}
