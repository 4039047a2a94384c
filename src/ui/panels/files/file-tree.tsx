/*
 * Draws the project's folder tree in the side view and handles its mouse and keyboard use. A tree
 * store made for each root holds listings, expanded folders, errors and changed files; FileTree
 * turns these into a flat list of visible rows, which Rows draws through a long list. Clicks and
 * arrow keys toggle folders in that store, and the new state comes back as new rows. One row at a
 * time is the current one, which decides where Tab lands and where the arrow keys start from.
 */
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import {
  ChevronDownIcon,
  ChevronRightIcon,
  FileIcon,
  FolderIcon,
  RefreshIcon,
  ShieldIcon,
} from "../../base/controls/icons.tsx";
import { type ListEntry, LongList, type LongListHandle } from "../../base/controls/long-list.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { folderLabel } from "../../base/format/folder-label.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { type Store, useStore } from "../../base/state/store.ts";
import { NoFolder } from "../no-folder.tsx";
import type { PanelHost } from "../panel.ts";
import styles from "./file-tree.module.css";
import {
  createFolderTree,
  type FolderTree,
  shownError,
  type TreeRow,
  treeRows,
  withAncestors,
} from "./folder-tree.ts";

const rowHeight = 26;
/**
 * Added per level to a base of 4, so a row at depth 2 starts at 4 + 2 * 12 = 28 pixels.
 */
const indentPx = 12;

interface FilesViewProps {
  readonly host: PanelHost;
  readonly focus: Store<{ readonly isRequested: boolean }>;
}

export function FilesView({ host, focus }: FilesViewProps) {
  const { t } = useLocale();
  const root = useStore(host.state, (state) => state.folder);
  if (!root) return <NoFolder host={host} text={t("wb.fileTree.selectProject")} />;
  // The key mounts a fresh FileTree for another root. Without it, the tree kept in state below
  // would go on reading the former folder.
  return <FileTree key={root} host={host} focus={focus} root={root} />;
}

function FileTree({ host, focus, root }: FilesViewProps & { readonly root: string }) {
  const { t } = useLocale();
  const [tree] = useState(() => createFolderTree(host.orvane, root));
  const { listings, expanded, errors, isRefreshing } = useStore(tree.store, (state) => state);
  const label = useStore(host.state, ({ project, thread }) => folderLabel(root, project, thread?.summary));
  const rows = useMemo(() => treeRows({ listings, expanded }), [listings, expanded]);
  const error = shownError(errors, rows);

  const ignorePatterns = usePreference("orvaneIgnorePatterns");
  const excludedFolders = usePreference("excludedFolders");
  // biome-ignore lint/correctness/useExhaustiveDependencies: the main process lists by these two preferences
  useEffect(() => {
    // This is also the first load: a new tree has no listings, only the root marked as expanded.
    // The returned function ends the subscription when the effect runs again or the view goes
    // away.
    void tree.refresh();
    return host.onFilesChanged(() => void tree.refresh());
  }, [host, tree, ignorePatterns, excludedFolders]);

  return (
    <>
      <div className={styles.heading}>
        <h2>
          <OneLine kind="name" title={root}>
            {label}
          </OneLine>
        </h2>
        <IconButton
          isSmall
          label={t(isRefreshing ? "wb.fileTree.refreshing" : "wb.fileTree.refreshFiles")}
          hint={t("wb.fileTree.refreshTitle")}
          // Not `disabled`, which would take the keyboard focus away.
          aria-disabled={isRefreshing}
          onClick={() => !isRefreshing && void tree.refresh()}
        >
          {isRefreshing ? <Spinner size={12} /> : <RefreshIcon size={13} />}
        </IconButton>
      </div>
      {error && (
        <div className={styles.note}>
          <Notice tone="error">{error}</Notice>
        </div>
      )}
      {listings.get("")?.length === 0 && <p className={styles.note}>{t("wb.fileTree.emptyFolder")}</p>}
      <Rows host={host} focus={focus} root={root} tree={tree} rows={rows} />
    </>
  );
}

interface RowsProps extends FilesViewProps {
  readonly root: string;
  readonly tree: FolderTree;
  readonly rows: readonly TreeRow[];
}

function Rows({ host, focus, root, tree, rows }: RowsProps) {
  const { t, dir } = useLocale();
  const list = useRef<LongListHandle>(null);
  const expanded = useStore(tree.store, (state) => state.expanded);
  const changed = useStore(tree.store, (state) => state.changed);
  const activePath = useStore(host.state, ({ editorTab }) =>
    editorTab?.root === root ? editorTab.path : undefined,
  );
  // Stays undefined until a row gets the focus, and until then the active editor file decides the
  // current row. If the path found this way has no row, as after its folder was collapsed,
  // findIndex gives -1 and Math.max turns that into the first row. In an empty tree the index is
  // still 0, so the code below has to allow for a missing row.
  const [focusedPath, setFocusedPath] = useState<string>();
  // Folders above a changed file get the changed style through this set; the "M" badge uses the
  // plain set and so goes to the listed paths only.
  const marked = useMemo(() => withAncestors(changed), [changed]);
  // The tree is a single Tab stop.
  const current = Math.max(
    0,
    rows.findIndex(({ path }) => path === (focusedPath ?? activePath)),
  );

  const isFocusRequested = useStore(focus, (state) => state.isRequested);
  const isLoaded = useStore(tree.store, (state) => state.listings.has(""));
  useLayoutEffect(() => {
    // A request can arrive before the root has been listed. It is then left standing, and the
    // effect runs again once the listing is there.
    if (!isFocusRequested || !isLoaded) return;
    const row = rows[current];
    if (row) list.current?.focus(row.path);
    // Cleared even when the folder is empty. A request left standing would pull the focus back
    // here on a later change of the rows.
    focus.set({ isRequested: false });
  }, [isFocusRequested, isLoaded, focus, rows, current]);

  const onKeyDown = (event: KeyboardEvent) => {
    const row = rows[current];
    // Combinations with Ctrl, Meta or Alt are not handled here, so shortcuts keep working while
    // the tree has the focus.
    if (!row || event.ctrlKey || event.metaKey || event.altKey) return;
    const isOpen = row.dir && expanded.has(row.path);
    const next = rows[current + 1];
    // Hides the outer focus store within this handler. An undefined or empty path does nothing,
    // which covers both ends of the list and the parent of a top-level row, the empty path.
    const focus = (path: string | undefined) => path && list.current?.focus(path);
    // Inward points away from the edge where the rows start, so the two arrows swap in a
    // right-to-left layout.
    const [inward, outward] = dir === "ltr" ? ["ArrowRight", "ArrowLeft"] : ["ArrowLeft", "ArrowRight"];
    // The order of the cases matters for folders. Inward opens a closed folder and, pressed again,
    // goes to its first child; outward closes an open folder, while on a closed one or a file it
    // goes to the parent. From "src/a.ts", outward focuses "src", and a second press collapses it.
    // An open folder without children has a next row with another parent, so inward stays put.
    if (event.key === "ArrowDown") focus(next?.path);
    else if (event.key === "ArrowUp") focus(rows[current - 1]?.path);
    else if (event.key === "Home") focus(rows[0]?.path);
    else if (event.key === "End") focus(rows.at(-1)?.path);
    else if (event.key === (isOpen ? outward : inward) && row.dir) void tree.toggle(row.path);
    else if (event.key === inward) focus(next?.parent === row.path ? next.path : undefined);
    else if (event.key === outward) focus(row.parent);
    else return;
    // Reached for every key handled above, even if the focus had nowhere to go, so that the arrows
    // don't scroll the list as well. Other keys have returned by now and keep their default.
    event.preventDefault();
  };

  const entries = rows.map(
    (row, index): ListEntry => ({
      key: row.path,
      height: rowHeight,
      ...(index === current && { isAlwaysDrawn: true }),
      // The current row has the only tabIndex of 0. It is marked as always drawn because Tab could
      // not reach the tree if that button were absent from the page.
      draw: () => (
        <button
          type="button"
          role="treeitem"
          className={joinClasses(styles.row, marked.has(row.path) && styles.changed)}
          style={{ paddingInlineStart: 4 + row.depth * indentPx }}
          title={row.path}
          tabIndex={index === current ? 0 : -1}
          aria-level={row.depth + 1}
          aria-expanded={row.dir ? expanded.has(row.path) : undefined}
          aria-selected={row.path === activePath}
          onFocus={() => setFocusedPath(row.path)}
          onClick={() => (row.dir ? void tree.toggle(row.path) : host.openFile(row.path))}
        >
          <RowContent row={row} isExpanded={expanded.has(row.path)} isModified={changed.has(row.path)} />
        </button>
      ),
    }),
  );
  return (
    <div role="tree" aria-label={t("wb.fileTree.treeLabel")} className={styles.tree}>
      <LongList ref={list} entries={entries} onKeyDown={onKeyDown} />
    </div>
  );
}

function RowContent(props: {
  readonly row: TreeRow;
  readonly isExpanded: boolean;
  readonly isModified: boolean;
}) {
  const { t } = useLocale();
  const { dir, name, agentIgnored } = props.row;
  const chevron = props.isExpanded ? (
    <ChevronDownIcon size={12} />
  ) : (
    <ChevronRightIcon size={12} className="mirrored" />
  );
  return (
    <>
      <span className={styles.chevron}>{dir && chevron}</span>
      {dir ? <FolderIcon size={14} /> : <FileIcon size={14} />}
      <OneLine kind="name" className={styles.name}>
        {name}
      </OneLine>
      {agentIgnored && (
        <span
          role="img"
          className={styles.shield}
          aria-label={t("wb.fileTree.agentIgnoredLabel")}
          title={t("wb.fileTree.agentIgnoredTooltip")}
        >
          <ShieldIcon size={12} />
        </span>
      )}
      {props.isModified && (
        <span role="img" className={styles.badge} aria-label={t("wb.fileTree.modifiedLabel")}>
          M
        </span>
      )}
    </>
  );
}
