import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { Unsubscribe } from "../../../shared/emitter.ts";
import type { SearchHit } from "../../../shared/projects/files.ts";
import { type ListEntry, LongList, type LongListHandle } from "../../base/controls/long-list.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { NoFolder } from "../no-folder.tsx";
import type { PanelHost } from "../panel.ts";
import styles from "./project-search.module.css";
import { groupByFile, splitAtMatch } from "./search-hits.ts";
import { useSearch } from "./use-search.ts";

const hitsPerFile = 20;
const hitKey = ({ line, path }: SearchHit) => `${line}:${path}`;

interface ProjectSearchProps {
  readonly host: PanelHost;
  readonly onFocusRequest: (listener: () => void) => Unsubscribe;
}

export function ProjectSearch({ host, onFocusRequest }: ProjectSearchProps) {
  const { t } = useLocale();
  const root = useStore(host.state, (state) => state.folder);
  const [query, setQuery] = useState("");
  const { status, found, error } = useSearch(host.orvane, root, query);
  const groups = useMemo(() => [...groupByFile(found?.hits ?? [])], [found]);
  const field = useFocusedField(onFocusRequest);
  const list = useRef<LongListHandle>(null);

  const entries = groups.flatMap(([path, hits]): ListEntry[] => [
    { key: `file:${path}`, height: 30, draw: () => <FileHeading path={path} count={hits.length} /> },
    ...hits.slice(0, hitsPerFile).map((hit) => ({
      key: hitKey(hit),
      height: 24,
      draw: () => (
        <HitRow hit={hit} query={found?.query ?? ""} onOpen={() => host.openFile(path, hit.line)} />
      ),
    })),
  ]);

  /** Arrow keys lead from the field through the hits. */
  const onKeyDown = (event: KeyboardEvent<Element>) => {
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    const keys = groups.flatMap(([, hits]) => hits.slice(0, hitsPerFile).map(hitKey));
    const current = (event.target as Element).closest<HTMLElement>("[data-key]")?.dataset.key ?? "";
    const index = keys.indexOf(current) + (event.key === "ArrowDown" ? 1 : -1);
    const key = keys[index];
    if (key) list.current?.focus(key);
    else if (index < 0) field.current?.focus();
  };

  const summary = () => {
    if (!found?.hits.length) return t("wb.search.noResults");
    const counts = { hits: found.hits.length, files: groups.length };
    return t(found.truncated ? "wb.search.resultsTruncated" : "wb.search.results", counts);
  };

  return (
    <>
      <div className={styles.field}>
        <TextField
          ref={field}
          value={query}
          aria-label={t("wb.search.inputLabel")}
          placeholder={t("wb.search.placeholder")}
          spellCheck={false}
          onChange={({ currentTarget }) => setQuery(currentTarget.value)}
          onKeyDown={onKeyDown}
        />
        {status === "searching" && (
          <span role="img" aria-label={t("wb.search.searching")}>
            <Spinner size={12} />
          </span>
        )}
      </div>
      {!root && <NoFolder host={host} text={t("wb.fileTree.selectProject")} />}
      {status === "error" ? (
        <div className={styles.error}>
          <Notice tone="error">{error}</Notice>
        </div>
      ) : (
        <p role="status" className={styles.summary}>
          {status === "done" && summary()}
        </p>
      )}
      <LongList key={found?.query} ref={list} entries={entries} onKeyDown={onKeyDown} />
    </>
  );
}

function useFocusedField(onFocusRequest: ProjectSearchProps["onFocusRequest"]) {
  const field = useRef<HTMLInputElement>(null);
  const [request, setRequest] = useState({});
  useEffect(() => onFocusRequest(() => setRequest({})), [onFocusRequest]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after the render that shows a hidden sidebar
  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [request]);
  return field;
}

function FileHeading({ path, count }: { readonly path: string; readonly count: number }) {
  const nameStart = path.lastIndexOf("/") + 1;
  return (
    <div dir="ltr" className={styles.file} title={path}>
      <OneLine kind="path" className={styles.folder} title={null}>
        {path.slice(0, nameStart)}
      </OneLine>
      <OneLine kind="code" className={styles.name} title={null}>
        {path.slice(nameStart)}
      </OneLine>
      <span className={styles.count}>{count}</span>
    </div>
  );
}

function HitRow({ hit, query, onOpen }: { readonly hit: SearchHit; readonly query: string; onOpen(): void }) {
  const [before, match, after] = splitAtMatch(hit.text, query);
  return (
    <button type="button" dir="ltr" className={styles.hit} title={hit.text.trim()} onClick={onOpen}>
      <span className={styles.line}>{hit.line}</span>{" "}
      <span className={styles.text}>
        {before}
        {match && <mark>{match}</mark>}
        {after}
      </span>
    </button>
  );
}
