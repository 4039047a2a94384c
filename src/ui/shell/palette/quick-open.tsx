/*
 * Offers the files of the working folder in a palette and opens the chosen one. `QuickOpen` checks
 * that it is wanted and that there is a folder, then mounts `FilePalette`, which fetches the paths
 * and filters them in memory as the query changes. Loading, failure and an empty result share the
 * palette's one slot for an empty list.
 */
import { useEffect, useMemo, useState } from "react";
import { FileIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Palette } from "../../base/controls/palette.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { filterPaths } from "../../conversation/composer/path-search.ts";
import { workingFolder } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./quick-open.module.css";

/** Finds a file of the working folder by a part of its name. */
export function QuickOpen() {
  const { store, files } = useWorkbench();
  const isOpen = useWorkbenchState((state) => state.quickOpen);
  const root = useWorkbenchState(workingFolder);
  // Without a working folder nothing appears, even with the flag set. The key below remounts the
  // palette for another folder, so that query, files and error of the old one do not carry over.
  if (!isOpen || !root) return null;
  return (
    <FilePalette
      key={root}
      root={root}
      onOpen={files.openFile}
      onClose={() => store.set({ quickOpen: false })}
    />
  );
}

interface FilePaletteProps {
  readonly root: string;
  onOpen(path: string): void;
  onClose(): void;
}

function FilePalette({ root, onOpen, onClose }: FilePaletteProps) {
  const { t } = useLocale();
  const { orvane } = useWorkbench();
  const [query, setQuery] = useState("");
  // Undefined until an answer has come, which tells loading apart from a folder without files.
  const [files, setFiles] = useState<readonly string[]>();
  const [error, setError] = useState("");
  const shown = useMemo(() => filterPaths(files ?? [], query), [files, query]);

  useEffect(() => {
    // An answer that arrives after closing or after a change of folder is dropped.
    let isCurrent = true;
    const load = async () => {
      const answer = await orvane.listFiles(root);
      if (!isCurrent) return;
      if (answer.ok) setFiles(answer.files);
      else setError(answer.error);
    };
    void load();
    return () => {
      isCurrent = false;
    };
  }, [orvane, root]);

  // The error is tested first: after a failure `files` is still undefined and would pass for
  // loading. An empty array is truthy, so an empty folder gets the text and not the spinner.
  const state = error ? (
    <span role="alert" className={styles.error}>
      {error}
    </span>
  ) : files ? (
    t("wb.quickOpen.empty")
  ) : (
    <>
      <Spinner size={13} />
      {t("wb.quickOpen.loading")}
    </>
  );
  return (
    <Palette
      texts={{
        dialog: t("wb.quickOpen.dialogLabel"),
        search: t("wb.quickOpen.searchLabel"),
        placeholder: t("wb.quickOpen.placeholder"),
        list: t("wb.quickOpen.listLabel"),
      }}
      query={query}
      onQuery={setQuery}
      entries={shown}
      keyOf={(path) => path}
      renderRow={(path) => <FileRow path={path} />}
      empty={state}
      onChoose={(path) => onOpen(path)}
      onClose={onClose}
    />
  );
}

function FileRow({ path }: { readonly path: string }) {
  // For "src/ui/a.ts" this is 6: the name is "a.ts", the folder "src/ui". Without a slash it is
  // -1: the name is then the whole path, and `Math.max` keeps the folder empty where `slice(0,
  // -1)` would give all but the last letter.
  const end = path.lastIndexOf("/");
  return (
    <>
      <FileIcon size={14} />
      <OneLine kind="code">{path.slice(end + 1)}</OneLine>
      <OneLine kind="path" className={styles.folder}>
        {path.slice(0, Math.max(0, end))}
      </OneLine>
    </>
  );
}
