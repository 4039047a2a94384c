import { type Dispatch, type ReactNode, type SetStateAction, StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import type { ThreadItem } from "../../shared/threads/thread-items.ts";
import "../base/theme.css";
import { LocaleProvider } from "../base/state/locale.tsx";
import {
  type ConversationActions,
  ConversationActionsContext,
} from "../conversation/conversation-actions.ts";
import { ThreadView } from "../conversation/thread/thread-view.tsx";
import styles from "./conversation.module.css";
import { RaceGallery, StripsGallery } from "./strips.tsx";
import { type GalleryThread, galleryRoot, galleryThreads, longThread, streamedText } from "./threads.ts";

/* Conversations of every kind on one page, for looking and for measuring. Only development builds hold it. */

const options = new URLSearchParams(location.search);
const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

Object.assign(window, {
  orvane: {
    undoStatus: async () => ({ undone: false }),
    undoMoves: async () => ({ ok: true, restored: 2, problems: [] }),
    readFile: async () => ({ ok: false, error: "There are no files here." }),
    revealPath: async () => ({ ok: true }),
    reconnectThread: async () => ({ ok: false, error: "No route to host." }),
    worktreePending: async () => ({ ok: true, files: 2 }),
    getReview: async () => ({ files: [1, 2].map((additions) => ({ additions, deletions: 1 })) }),
    applyWorktree: async () => ({ ok: true, files: 2 }),
  },
});

function Gallery() {
  const [name, setName] = useState(options.get("thread") ?? "finished");
  return (
    <div className={styles.page}>
      {!options.has("plain") && (
        <nav className={styles.names}>
          {[...Object.keys(galleryThreads), ...Object.keys(longThreads), ...Object.keys(others)].map(
            (each) => (
              <button key={each} type="button" aria-current={each === name} onClick={() => setName(each)}>
                {each}
              </button>
            ),
          )}
        </nav>
      )}
      {others[name]?.() ?? <Conversation key={name} name={name} />}
    </div>
  );
}

const others: Readonly<Record<string, () => ReactNode>> = {
  strips: () => <StripsGallery running={false} />,
  "strips of a run": () => <StripsGallery running />,
  "two compared": () => <RaceGallery count={2} />,
  "five compared": () => <RaceGallery count={5} />,
};

/** Made before it is shown: the main process has it ready too. */
const longThreads: Readonly<Record<string, readonly (readonly ThreadItem[])[]>> = {
  long: copiesOf(longThread(3_000, false)),
  "long run": copiesOf(longThread(3_000, true)),
};

function copiesOf(items: readonly ThreadItem[]) {
  return Array.from({ length: 4 }, () => structuredClone(items));
}

function galleryActions(setThread: Dispatch<SetStateAction<GalleryThread>>): ConversationActions {
  const pause = () => wait(800);
  return {
    respondApproval: async () => {
      await pause();
      setThread((before) => ({ ...before, approvals: [] }));
    },
    changeMode: pause,
    allowMcpTool: pause,
    restoreTo: async () => {
      await pause();
      return false;
    },
    branch: pause,
    pinMessage: (id, pinned) =>
      setThread((before) => ({
        ...before,
        items: before.items.map((item) => (item.id === id ? ({ ...item, pinned } as ThreadItem) : item)),
      })),
    unsend: pause,
    editMessage: pause,
    continueTask: pause,
    undoRun: async (_, __, isForced) => {
      await pause();
      return isForced ? { ok: true } : { ok: true, conflicts: ["src/readings.ts"] };
    },
    openTarget: async () => true,
    openFile: () => undefined,
  };
}

function Conversation({ name }: { readonly name: string }) {
  const [thread, setThread] = useState<GalleryThread>(
    () => galleryThreads[name]?.() ?? { items: longThreads[name]?.[0] ?? [], running: true },
  );
  const [isSearching, setIsSearching] = useState(options.has("search"));
  useEffect(() => {
    const pushes = longThreads[name];
    return pushes && streamInto(setThread, pushes);
  }, [name]);

  const [actions] = useState(() => galleryActions(setThread));
  return (
    <ConversationActionsContext value={actions}>
      <ThreadView
        scrollKey={name}
        mode="ask"
        items={thread.items}
        projectPath={galleryRoot}
        running={thread.running ?? false}
        startedAt={thread.running ? Date.now() - 75_000 : undefined}
        approvals={thread.approvals ?? []}
        fallback={{ name: "Scholar", run: () => wait(800) }}
        searchOpen={isSearching}
        onCloseSearch={() => setIsSearching(false)}
      />
      <textarea className={styles.composer} data-approval-key="" aria-label="Message" rows={3} />
    </ConversationActionsContext>
  );
}

/**
 * Two hundred pieces a second, which the main process tells every 50 ms. Each push is a record of its own;
 * copies are made beforehand, so that only what the conversation does with them is measured.
 */
function streamInto(
  setThread: (thread: GalleryThread) => void,
  pushes: readonly (readonly ThreadItem[])[],
): () => void {
  let count = 0;
  const timer = setInterval(() => {
    const length = ++count * 60;
    const answer: ThreadItem = {
      kind: "assistant",
      id: "streaming",
      text: streamedText.slice(0, length),
      streaming: length < streamedText.length,
      at: 0,
    };
    setThread({ running: true, items: [...(pushes[count % pushes.length] ?? []), answer] });
  }, 50);
  return () => clearInterval(timer);
}

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <LocaleProvider localeChoice={options.get("locale") ?? "en"}>
        <Gallery />
      </LocaleProvider>
    </StrictMode>,
  );
}
