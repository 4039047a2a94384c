/*
 * Renders ThreadView with made-up threads, outside the application. The address chooses what is
 * shown: "thread" names the conversation, "search" opens the search, "locale" sets the language,
 * and "plain" drops the list of names and strict mode. Gallery holds the chosen name, and
 * Conversation holds a copy of that thread which the callbacks and the stream change. A stub takes
 * the place of window.orvane, so it must be set before the page is rendered.
 */
import { StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import type { ThreadItem } from "../../shared/threads/thread-items.ts";
import "../base/theme.css";
import { LocaleProvider } from "../base/locale.tsx";
import styles from "./gallery.module.css";
import {
  type GalleryThread,
  galleryRoot,
  galleryThreads,
  longThread,
  streamedText,
} from "./gallery-threads.ts";
import { ThreadView } from "./thread/thread-view.tsx";

/* Conversations of every kind on one page, for looking and for measuring. Only development builds hold it. */

const options = new URLSearchParams(location.search);
const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

// Fixed answers for calls to window.orvane. Reading a file fails on purpose, as there are none
// behind the page.
Object.assign(window, {
  orvane: {
    undoStatus: async () => ({ undone: false }),
    undoMoves: async () => ({ ok: true, restored: 2, problems: [] }),
    readFile: async () => ({ ok: false, error: "There are no files here." }),
    revealPath: async () => ({ ok: true }),
  },
});

function Gallery() {
  const [name, setName] = useState(options.get("thread") ?? "finished");
  // The key makes a new Conversation for each name; otherwise its state would keep the thread that
  // was chosen first.
  return (
    <div className={styles.page}>
      {!options.has("plain") && (
        <nav className={styles.names}>
          {[...Object.keys(galleryThreads), "long", "long run"].map((each) => (
            <button key={each} type="button" aria-current={each === name} onClick={() => setName(each)}>
              {each}
            </button>
          ))}
        </nav>
      )}
      <Conversation key={name} name={name} />
    </div>
  );
}

function Conversation({ name }: { readonly name: string }) {
  // A name that galleryThreads doesn't know falls back to a running thread made by
  // longThread(3_000), so a mistyped "thread" in the address shows that one too.
  const [thread, setThread] = useState<GalleryThread>(
    () => galleryThreads[name]?.() ?? { items: longThread(3_000, name === "long run"), running: true },
  );
  const [isSearching, setIsSearching] = useState(options.has("search"));
  // Only the long threads get streamed text; "long command" shares the start of the name but is
  // left out.
  const isLong = name.startsWith("long") && name !== "long command";
  useEffect(() => (isLong ? streamInto(setThread) : undefined), [isLong]);

  // The delay lets the waiting state of the buttons be seen before the approvals go away.
  const answer = async () => {
    await wait(800);
    setThread((before) => ({ ...before, approvals: [] }));
  };
  // Most callbacks only wait 800 ms. Pinning and approving change the thread for real, and a
  // running thread seems to have started 75 seconds before the render.
  return (
    <>
      <ThreadView
        scrollKey={name}
        mode="ask"
        items={thread.items}
        projectPath={galleryRoot}
        running={thread.running ?? false}
        startedAt={thread.running ? Date.now() - 75_000 : undefined}
        approvals={thread.approvals ?? []}
        onApprove={answer}
        onAlwaysAllow={() => wait(800)}
        onAllowMcp={() => wait(800)}
        onRestore={async () => {
          await wait(800);
          return false;
        }}
        onBranch={() => wait(800)}
        onPin={(id, pinned) =>
          setThread((before) => ({
            ...before,
            items: before.items.map((item) => (item.id === id ? ({ ...item, pinned } as ThreadItem) : item)),
          }))
        }
        onUnsend={() => wait(800)}
        onEdit={() => wait(800)}
        onContinue={() => wait(800)}
        fallback={{ name: "Scholar", run: () => wait(800) }}
        onUndoRun={async (_, __, isForced) => {
          await wait(800);
          // The first try reports a conflict and the forced one succeeds, so both steps of undoing
          // can be tried.
          return isForced ? { ok: true } : { ok: true, conflicts: ["src/readings.ts"] };
        }}
        onOpenTarget={async () => true}
        onOpenFile={() => undefined}
        searchOpen={isSearching}
        onCloseSearch={() => setIsSearching(false)}
      />
      <textarea className={styles.composer} data-approval-key="" aria-label="Message" rows={3} />
    </>
  );
}

/** Two hundred pieces a second, of which the main process tells every 50 ms. Each push is a record of its own. */
function streamInto(setThread: (change: (before: GalleryThread) => GalleryThread) => void): () => void {
  // The length grows by 60 characters every 50 ms, which is 1,200 a second, or 6 for each of the
  // two hundred pieces.
  let length = 0;
  const timer = setInterval(() => {
    length += 60;
    const item: ThreadItem = {
      kind: "assistant",
      id: "streaming",
      text: streamedText.slice(0, length),
      streaming: length < streamedText.length,
      at: Date.now(),
    };
    // The item keeps its id, so the older one is taken out before the longer one goes to the end.
    // The clone gives every item a new identity, so rendering can't gain from unchanged objects.
    setThread((before) => {
      const items = before.items.filter(({ id }) => id !== item.id);
      return structuredClone({ ...before, items: [...items, item] });
    });
  }, 50);
  // Runs when the conversation is left; without it the timer would go on setting the state of a
  // removed component.
  return () => clearInterval(timer);
}

const root = document.getElementById("root");
if (root) {
  const page = (
    <LocaleProvider localeChoice={options.get("locale") ?? "en"}>
      <Gallery />
    </LocaleProvider>
  );
  // Strict mode renders twice, which would be measured.
  createRoot(root).render(options.has("plain") ? page : <StrictMode>{page}</StrictMode>);
}
