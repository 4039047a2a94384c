/*
 * Connects one `Terminals` instance to the window's panel slots: a toggle command, the project's
 * actions as extra commands, a button in the top bar and the area at the bottom. Pushed messages
 * enter through `receive`, and both views read the same instance's store. The area and the
 * emulator are reached through dynamic imports.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { TerminalIcon } from "../../base/controls/icons.tsx";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import type { Panel, PanelHost } from "../panel.ts";
import { Terminals } from "./terminals.ts";

const TerminalArea = lazyView(async () => (await import("./terminal-area.tsx")).TerminalArea);

export function createTerminalPanel(host: PanelHost): Panel {
  // `Terminals` calls this loader for each new session, alongside the request for the shell. The
  // module is evaluated once, so later sessions reuse it.
  const terminals = new Terminals(host, async () => (await import("./emulator.ts")).createEmulator);
  return {
    commands: { "toggle-terminal": { run: terminals.toggle } },
    // Built from the state at each call, so the commands follow the current project; without a
    // project the list is empty.
    listExtraCommands: () =>
      (host.state.get().project?.actions ?? []).map((action) => ({
        id: `project-action:${action.id}`,
        title: translate("wb.app.projectActionCommand", { name: action.name }),
        keywords: `proje islem terminal calistir project action run ${action.name} ${action.command}`,
        shortcut: action.shortcut,
        isAvailable: () => host.state.get().folder !== undefined,
        run: () => terminals.runAction(action),
      })),
    receive: terminals.receive,
    start: () => terminals.start(),
    topBarButton: <TerminalButton terminals={terminals} />,
    bottom: <AreaOnceShown host={host} terminals={terminals} />,
  };
}

function AreaOnceShown(props: { readonly host: PanelHost; readonly terminals: Terminals }) {
  // `toggle` and `runAction` set `wasShown`, and nothing in `Terminals` resets it. The area
  // therefore stays mounted after the first showing and hides itself, which keeps the emulators'
  // elements in place.
  const wasShown = useStore(props.terminals.store, (state) => state.wasShown);
  return wasShown && <TerminalArea {...props} />;
}

function TerminalButton({ terminals }: { readonly terminals: Terminals }) {
  const { t } = useLocale();
  const isShown = useStore(terminals.store, (state) => state.isShown);
  return (
    <IconButton
      label={t(isShown ? "wb.app.hideTerminal" : "wb.app.showTerminal")}
      hint={useWithShortcut(t("wb.terminal.label"), "toggle-terminal")}
      aria-pressed={isShown}
      onClick={terminals.toggle}
    >
      <TerminalIcon />
    </IconButton>
  );
}
