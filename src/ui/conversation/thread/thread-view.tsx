/*
 * Draws one conversation and keeps the state that its parts share. The items go through
 * `useKnownItems`, are grouped into units, and become rows together with the set of opened folds
 * and the search matches; `RowList` draws those rows. One `ConversationScroll` lives as long as
 * the component and is handed to the list and the jump button, while the search, the pinned bar
 * and a newly sent message also move the view through it. Folds open in three ways: by hand, by a
 * match inside them, or because something asks to show an item in them.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { ArrowDownIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { approvalKeyArea } from "../approval-key.ts";
import { useConversationActions } from "../conversation-actions.ts";
import { OpenTargetProvider } from "../markdown/open-target-provider.tsx";
import type { FallbackModel } from "../messages/notice-card.tsx";
import { RememberedStates } from "../remembered-state.ts";
import { ConversationScroll } from "./conversation-scroll.ts";
import { FindBar } from "./find-bar.tsx";
import { findInThread } from "./find-in-thread.ts";
import { useKnownItems } from "./known-items.ts";
import { PinnedBar } from "./pinned-bar.tsx";
import { RowList } from "./row-list.tsx";
import { buildThreadRows, foldKey } from "./thread-rows.ts";
import { buildThreadUnits } from "./thread-units.ts";
import styles from "./thread-view.module.css";
import { WorkingDots, WorkingLine } from "./working-line.tsx";

export interface ThreadViewProps {
  /** Under which the scroll position is remembered: the task's id. */
  readonly scrollKey: string;
  readonly mode: AgentMode;
  readonly items: readonly ThreadItem[];
  /** The task's working folder. */
  readonly projectPath: string;
  /** That folder is on a server. */
  readonly isRemote?: boolean;
  readonly running: boolean;
  /** When the current run began. */
  readonly startedAt?: number | undefined;
  /** The task's pending requests, in order of arrival. */
  readonly approvals: readonly ApprovalRequest[];
  readonly fallback?: FallbackModel | undefined;
  /** Subscribes to the person's sending a message, to scroll to its result. */
  readonly subscribeToSent?: (listener: () => void) => () => void;
  readonly searchOpen: boolean;
  readonly onCloseSearch: () => void;
}

/** The conversation of one task, inside a `ConversationActionsContext`. The parent remounts it for each task. */
export function ThreadView(props: ThreadViewProps) {
  const { scrollKey, projectPath, running, approvals, subscribeToSent, searchOpen, onCloseSearch } = props;
  const items = useKnownItems(props.items);
  const { openTarget, openFile } = useConversationActions();
  // The initialiser runs once per mount, so the same map serves every render, and what children
  // keep in it outlasts their own unmounting. Writing to it does not render this component.
  const [remembered] = useState(() => new Map<string, unknown>());

  const [query, setQuery] = useState("");
  const [cursor, setCursor] = useState(0);
  // Setting state while rendering makes React render again before it goes on to the children, so a
  // closed search never shows its old query. The condition is false after the reset, which is what
  // keeps this from looping.
  if (!searchOpen && (query !== "" || cursor !== 0)) {
    setQuery("");
    setCursor(0);
  }
  const matches = useMemo(() => (searchOpen ? findInThread(items, query) : []), [searchOpen, items, query]);
  // The cursor is not bounded, and the remainder wraps it. With 3 matches, cursor 4 gives index 1,
  // and cursor -1 gives `at(-1)`, the last match. Without matches the divisor is 1, so `at(0)`
  // yields undefined instead of a lookup with NaN.
  const activeMatch = matches.at(cursor % (matches.length || 1));

  // Keys of the folds opened by hand or by the code below. The set is replaced and never changed
  // in place, because React and the memo of the rows compare it by identity.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  const units = useMemo(() => buildThreadUnits(items, running), [items, running]);
  const rows = useMemo(() => {
    const found = new Set(matches);
    // A fold with a match in it counts as open without entering `opened`, so it closes again by
    // itself when the search ends. Until then, toggling it has no visible effect.
    const isOpen = (key: string, indexes: readonly number[]) =>
      opened.has(key) || (found.size > 0 && indexes.some((index) => found.has(items[index]?.id ?? "")));
    return buildThreadRows(items, units, running, isOpen);
  }, [items, units, running, opened, matches]);

  // Only the rows and the key of the first render reach the constructor. A different `scrollKey`
  // on a mounted view would be ignored, which is why each task needs its own mount.
  const [scroll] = useState(() => new ConversationScroll(rows, scrollKey));
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the scroller is attached before the first
  // frame is seen. The value that `attach` returns serves as the cleanup.
  useLayoutEffect(() => {
    if (!scroller.current || !list.current) return undefined;
    return scroll.attach(scroller.current, list.current);
  }, [scroll]);

  // The subscription's own return value is the cleanup. A caller that passes a new function on
  // each render causes a new subscription each time.
  useEffect(() => subscribeToSent?.(() => scroll.jumpToEnd()), [scroll, subscribeToSent]);

  const toggle = useCallback(
    (key: string) =>
      setOpened((before) => {
        const changed = new Set(before);
        // `delete` returns false when the key was absent, and only then is it added.
        if (!changed.delete(key)) changed.add(key);
        return changed;
      }),
    [],
  );

  // The steps of the run fold when it ends. A person who is reading them would lose their place.
  const [wasRunning, setWasRunning] = useState(running);
  // Compares with the previous render, and storing the new value first makes the condition false
  // on the repeated pass. Doing this during the render means that the steps are never drawn folded
  // before they are opened again.
  if (wasRunning !== running) {
    setWasRunning(running);
    // A turn goes by the id of the user message that began it, so the newest such message names
    // the run that has just ended.
    const turnId = items.findLast(({ kind }) => kind === "user")?.id;
    // A visible jump button stands for a person who has scrolled away from the end. `get` reads
    // that once, without subscribing this component to it.
    if (!running && turnId && scroll.shown.get().isJumpShown) {
      setOpened(new Set(opened).add(foldKey({ turnId })));
    }
  }

  // Streaming text changes `items` and yields a new array of matches even when it holds the same
  // ids. Joined to a string they compare by content, so the view moves only when the matches
  // really differ.
  const matchList = matches.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list of matches moves the view too
  useEffect(() => {
    // `cursor` is among the dependencies because with a single match a step leaves `activeMatch`
    // as it was, and the view should still return to it.
    if (activeMatch !== undefined) scroll.scrollTo(activeMatch);
  }, [scroll, activeMatch, cursor, matchList]);

  /** An item inside a closed fold is shown by opening that. */
  const showItem = (id: string) => {
    const index = items.findIndex((item) => item.id === id);
    const fold = units.find((unit) => unit.type === "fold" && unit.group.indexes.includes(index));
    if (fold?.type === "fold") setOpened(new Set(opened).add(foldKey(fold.group)));
    // The opened fold takes effect only with the next render, so at this call the item's row may
    // not be in the list yet.
    scroll.scrollTo(id);
  };

  const last = items.at(-1);
  // Text that is streaming in shows progress by itself, so the working line gives way to it.
  const isAnswering = last?.kind === "assistant" && last.streaming;
  return (
    <OpenTargetProvider
      open={openTarget}
      openFile={openFile}
      isRemote={props.isRemote ?? false}
      root={projectPath}
    >
      <RememberedStates value={remembered}>
        <div className={styles.view} {...approvalKeyArea}>
          {searchOpen && (
            <FindBar
              query={query}
              position={activeMatch === undefined ? 0 : matches.indexOf(activeMatch) + 1}
              count={matches.length}
              onQuery={(text) => {
                setQuery(text);
                // Another query has other matches, and the old cursor would start somewhere in the
                // middle of them.
                setCursor(0);
              }}
              onMove={(step) => setCursor(cursor + step)}
              onClose={onCloseSearch}
            />
          )}
          <PinnedBar items={items} onShow={showItem} />
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it */}
          <div ref={scroller} className={styles.scroller} tabIndex={0}>
            <div ref={list} className={styles.column}>
              <RowList
                rows={rows}
                items={items}
                scroll={scroll}
                running={running}
                mode={props.mode}
                approvals={approvals}
                root={projectPath}
                fallback={props.fallback}
                matches={matches}
                activeMatch={activeMatch}
                onToggle={toggle}
              />
              {running && !isAnswering && (
                <WorkingLine
                  items={items}
                  hasApprovals={approvals.length > 0}
                  root={projectPath}
                  startedAt={props.startedAt}
                />
              )}
            </div>
          </div>
          <JumpButton scroll={scroll} running={running} />
        </div>
      </RememberedStates>
    </OpenTargetProvider>
  );
}

function JumpButton({ scroll, running }: { readonly scroll: ConversationScroll; readonly running: boolean }) {
  const { t } = useLocale();
  // Subscribing here rather than in `ThreadView` keeps a change of the button from rendering the
  // whole conversation.
  const isShown = useStore(scroll.shown, ({ isJumpShown }) => isJumpShown);
  if (!isShown) return null;
  return (
    <button
      type="button"
      className={styles.jump}
      aria-label={t("panel.thread.jumpToLatest")}
      title={t("panel.thread.jumpToLatest")}
      onClick={() => scroll.jumpToEnd()}
    >
      {running ? <WorkingDots /> : <ArrowDownIcon size={15} />}
    </button>
  );
}
