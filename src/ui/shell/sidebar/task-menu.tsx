/*
 * Builds the context menu entries for one or more task rows. Each entry only reports its action
 * through the callback; the caller decides which threads it reaches. Entries that make sense for
 * one row come first and are left out for several.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { ContextMenuItem } from "../../base/controls/context-menu.tsx";
import {
  ArchiveIcon,
  ChatIcon,
  DownloadIcon,
  ExternalLinkIcon,
  LayersIcon,
  PencilIcon,
  PinIcon,
  TrashIcon,
  UndoIcon,
  UnpinIcon,
} from "../../base/controls/icons.tsx";
import { hasLiveWorktree } from "../workbench/derived.ts";
import type { ThreadAction } from "../workbench/thread-actions.ts";
import { isArchivedRow, isPinnedRow, type TaskRow } from "./task-rows.ts";

/** What can be done with the chosen rows. A comparison counts as one. */
export function taskMenu(
  rows: readonly TaskRow[],
  act: (action: ThreadAction) => void,
): readonly ContextMenuItem[] {
  const count = rows.length;
  // Undefined unless exactly one row is chosen, which drops the single-row entries below.
  const [only] = count === 1 ? rows : [];
  const item = (label: string, Icon: typeof ChatIcon, action: ThreadAction, hint?: string) => ({
    label,
    icon: <Icon size={14} />,
    ...(hint && { hint }),
    onSelect: () => act(action),
  });
  // Labels follow the first task of the row. For a comparison, the others may differ from what the
  // label says about unread or worktree.
  const single = (first: TaskRow["threads"][0]) => [
    item(translate("wb.sidebar.menuOpen"), ChatIcon, "open"),
    item(translate("wb.sidebar.menuOpenWindow"), ExternalLinkIcon, "open-window"),
    item(
      translate(first.unread ? "wb.sidebar.menuMarkRead" : "wb.sidebar.menuMarkUnread"),
      ChatIcon,
      "toggle-unread",
    ),
    item(
      translate(hasLiveWorktree(first) ? "wb.sidebar.menuMoveToLocal" : "wb.sidebar.menuMoveToWorktree"),
      LayersIcon,
      "toggle-worktree",
    ),
    item(translate("wb.common.rename"), PencilIcon, "rename", "F2"),
  ];
  // The reverse action is offered only when it fits all rows: with two pinned rows and one
  // unpinned, the entry pins. A comparison counts as pinned with one pinned task, but as archived
  // only with all.
  return [
    ...(only ? single(only.threads[0]) : []),
    rows.every(isPinnedRow)
      ? item(translate("wb.sidebar.menuUnpin", { count }), UnpinIcon, "unpin")
      : item(translate("wb.sidebar.menuPin", { count }), PinIcon, "pin"),
    rows.every(isArchivedRow)
      ? item(translate("wb.sidebar.menuUnarchive", { count }), UndoIcon, "unarchive")
      : item(translate("wb.sidebar.menuArchive", { count }), ArchiveIcon, "archive"),
    item(translate("wb.sidebar.menuExportMarkdown", { count }), DownloadIcon, "export"),
    { kind: "separator" },
    { ...item(translate("wb.sidebar.menuDelete", { count }), TrashIcon, "delete", "⌫"), danger: true },
  ];
}
