/*
 * Draws one group of shortcuts under its heading: first the commands, whose keys can be changed,
 * then the reference rows, which only show a fixed combination. The empty span in a reference row
 * stands where a command has its buttons.
 */
import type { ShortcutGroup } from "../../../shared/settings/shortcuts.ts";
import { KeyCombo } from "../../base/controls/key-combo.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { SaveStatusText } from "../rows/setting-label.tsx";
import { groupCommands, groupLabel, groupReference } from "./shortcut-groups.ts";
import { ShortcutRow } from "./shortcut-row.tsx";
import styles from "./shortcuts.module.css";

export function ShortcutGroupEditor({ group }: { readonly group: ShortcutGroup }) {
  const { t } = useLocale();
  // The rows save under this shared key, so the outcome of a change to any of them appears beside
  // the group heading.
  const statusKey = `shortcut:${group}`;
  return (
    <div>
      <div className={styles.heading}>
        <h4>{groupLabel(group)}</h4>
        <SaveStatusText statusKey={statusKey} />
      </div>
      <ul className={styles.commands}>
        {groupCommands(group).map((command) => (
          <ShortcutRow key={command.id} command={command} statusKey={statusKey} />
        ))}
        {groupReference(group).map(({ title, display }) => (
          <li key={title}>
            <span className={styles.title}>{t(title)}</span>
            <KeyCombo combination={display} />
            <span className={styles.buttons} />
          </li>
        ))}
      </ul>
    </div>
  );
}
