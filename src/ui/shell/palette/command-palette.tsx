import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { SearchIcon } from "../../base/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { KeyCombo } from "../../base/key-combo.tsx";
import { useLocale } from "../../base/locale.tsx";
import { useReturnFocus } from "../../base/return-focus.ts";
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
  return <PaletteDialog commands={commands} onClose={close} />;
}

function PaletteDialog({
  commands,
  onClose,
}: {
  readonly commands: readonly CommandEntry[];
  onClose(): void;
}) {
  const { t } = useLocale();
  const [query, setQuery] = useState("");
  const [active, setActive] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  useReturnFocus();
  const shown = useMemo(() => filterCommands(commands, query), [commands, query]);

  useEffect(() => {
    list.current?.children[active]?.scrollIntoView({ block: "nearest" });
  }, [active]);

  const run = (index: number) => {
    const command = shown[index];
    if (!command) return;
    onClose();
    command.run();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "ArrowDown") setActive(Math.max(0, Math.min(active + 1, shown.length - 1)));
    else if (event.key === "ArrowUp") setActive(Math.max(0, active - 1));
    else if (event.key === "Enter") run(active);
    else if (event.key === "Escape") onClose();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop only repeats what Escape does
    <div
      className={joinClasses("modal-backdrop", styles.backdrop)}
      onMouseDown={(event) => event.target === event.currentTarget && onClose()}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label={t("wb.commandPalette.dialogLabel")}
        className={joinClasses("palette", styles.palette)}
      >
        <div className={styles.search}>
          <SearchIcon />
          <input
            // biome-ignore lint/a11y/noAutofocus: the palette is opened to type into it
            autoFocus
            value={query}
            spellCheck={false}
            role="combobox"
            aria-expanded="true"
            aria-controls="command-list"
            aria-activedescendant={`command-${active}`}
            aria-label={t("wb.commandPalette.searchLabel")}
            placeholder={t("wb.commandPalette.placeholder")}
            onChange={(event) => {
              setQuery(event.currentTarget.value);
              setActive(0);
            }}
            onKeyDown={onKeyDown}
          />
        </div>
        <div
          ref={list}
          id="command-list"
          role="listbox"
          tabIndex={-1}
          aria-label={t("wb.commandPalette.listLabel")}
          className={styles.list}
        >
          {shown.map((command, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field holds the focus and takes the keys
            <div
              key={command.id}
              id={`command-${index}`}
              role="option"
              aria-selected={index === active}
              className={joinClasses(styles.row, index === active && styles.active)}
              onPointerMove={() => index !== active && setActive(index)}
              onClick={() => run(index)}
            >
              <span className={styles.title}>{command.title}</span>
              <span className={styles.group}>{commandGroupLabel(command.group)}</span>
              <KeyCombo combination={command.displayShortcut} />
            </div>
          ))}
          {shown.length === 0 && <div className={styles.empty}>{t("wb.commandPalette.empty")}</div>}
        </div>
      </div>
    </div>,
    document.body,
  );
}
