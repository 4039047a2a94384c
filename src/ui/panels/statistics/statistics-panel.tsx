/*
 * Plugs the statistics dialog into the host as a command, a top bar button and an overlay. All
 * three share one small store: the command and the button write the scope, and the overlay shows
 * the dialog as long as there is one.
 */
import { IconButton } from "../../base/controls/button.tsx";
import { ChartIcon } from "../../base/controls/icons.tsx";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { createStore, type Store, useStore } from "../../base/state/store.ts";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import type { Panel, PanelHost } from "../panel.ts";
import type { StatsScope } from "./statistics-data.ts";

/** The scope is undefined while the dialog is closed. */
type ScopeStore = Store<{ scope: StatsScope | undefined }>;

/**
 * The dynamic import keeps the dialog and its views out of the code loaded at the start.
 */
const StatisticsDialog = lazyView(async () => (await import("./statistics-dialog.tsx")).StatisticsDialog);

export function createStatisticsPanel(host: PanelHost): Panel {
  const store: ScopeStore = createStore<{ scope: StatsScope | undefined }>({ scope: undefined });
  // Starts with the session tab if a task or a comparison is open, otherwise with the project.
  const open = () => {
    const { thread, raceGroup } = host.state.get();
    store.set({ scope: thread || raceGroup ? "session" : "project" });
  };
  return {
    commands: {
      "open-stats": {
        // Lets the shortcut close this dialog from within, without opening it over another one.
        worksInDialogs: () => store.get().scope !== undefined,
        run: () => (store.get().scope ? store.set({ scope: undefined }) : open()),
      },
    },
    topBarButton: <StatisticsButton store={store} onOpen={open} />,
    overlay: <DialogWhileOpen host={host} store={store} />,
  };
}

function DialogWhileOpen({ host, store }: { readonly host: PanelHost; readonly store: ScopeStore }) {
  const scope = useStore(store, (state) => state.scope);
  // Called without an argument it clears the scope, which closes the dialog.
  const setScope = (next?: StatsScope) => store.set({ scope: next });
  // Closing unmounts the dialog, so the next opening starts with the range "all" and an empty
  // status.
  return (
    scope && <StatisticsDialog host={host} scope={scope} onScope={setScope} onClose={() => setScope()} />
  );
}

function StatisticsButton({ store, onOpen }: { readonly store: ScopeStore; onOpen(): void }) {
  const { t } = useLocale();
  const isOpen = useStore(store, (state) => state.scope !== undefined);
  const label = t("wb.app.statsButtonLabel");
  return (
    <IconButton
      label={label}
      hint={useWithShortcut(label, "open-stats")}
      aria-pressed={isOpen}
      onClick={onOpen}
    >
      <ChartIcon />
    </IconButton>
  );
}
