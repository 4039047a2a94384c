import { useMemo, useState } from "react";
import { KeyCombo } from "../../base/controls/key-combo.tsx";
import { Palette } from "../../base/controls/palette.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import type { CommandEntry } from "../workbench/commands.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./command-palette.module.css";
import { commandGroupLabel, filterCommands } from "./search-commands.ts";

export function CommandPalette() {
  const { store, listCommands } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.palette);
  const close = () => store.set({ palette: false });
  if (!isOpen) return null;
  const commands = listCommands(store.get()).filter(({ id }) => id !== "command-palette");
  return <OpenPalette commands={commands} onClose={close} />;
}

function OpenPalette({ commands, onClose }: { readonly commands: readonly CommandEntry[]; onClose(): void }) {
  const { t } = useLocale();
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
