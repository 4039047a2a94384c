/*
 * Lets the person search the workbench's commands and run one while the store's `palette` flag is
 * set. The open palette is a component of its own, mounted only for that time, so each opening
 * starts with an empty query and no commands are listed while it is closed. The listed commands
 * pass through `filterCommands`, which ranks them, to `Palette`, which draws them and reports the
 * choice.
 */
import { useMemo, useState } from "react";
import { KeyCombo } from "../../base/controls/key-combo.tsx";
import { Palette } from "../../base/controls/palette.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import type { CommandEntry } from "../workbench/commands.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./command-palette.module.css";
import { commandGroupLabel, filterCommands } from "./search-commands.ts";

export function CommandPalette() {
  const { store } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.palette);
  const close = () => store.set({ palette: false });
  if (!isOpen) return null;
  return <OpenPalette onClose={close} />;
}

/** A task that ends, for example, makes further commands available. */
function useCommands(): readonly CommandEntry[] {
  const { store, listCommands } = useWorkbench();
  // Joined to a string because strings compare by value: an array would be a new one after every
  // store change. The text itself is not used, it only makes the memo below list the commands
  // again when the available ids change.
  const available = useWorkbenchState((state) =>
    listCommands(state)
      .flatMap(({ id, available }) => (available ? id : []))
      .join(),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  return useMemo(
    () => listCommands(store.get()).filter(({ id }) => id !== "command-palette"),
    [store, listCommands, available],
  );
}

function OpenPalette({ onClose }: { onClose(): void }) {
  const { t } = useLocale();
  // The palette's own command is already left out here; unavailable ones are still in and go in
  // `filterCommands`.
  const commands = useCommands();
  const [query, setQuery] = useState("");
  const shown = useMemo(() => filterCommands(commands, query), [commands, query]);
  return (
    <Palette
      texts={{
        dialog: t("wb.commandPalette.dialogLabel"),
        search: t("wb.commandPalette.searchLabel"),
        placeholder: t("wb.commandPalette.placeholder"),
        list: t("wb.commandPalette.listLabel"),
      }}
      query={query}
      onQuery={setQuery}
      entries={shown}
      keyOf={({ id }) => id}
      renderRow={(command) => (
        <>
          <span className={styles.title}>{command.title}</span>
          <span className={styles.group}>{commandGroupLabel(command.group)}</span>
          <KeyCombo combination={command.displayShortcut} />
        </>
      )}
      empty={t("wb.commandPalette.empty")}
      onChoose={(command) => command.run()}
      onClose={onClose}
    />
  );
}
