/*
 * Takes in the browser's downloads and moves each complete file to the path that the host picks.
 * One browser event creates a download and hands it to `receive`; the other settles its `ended`
 * promise. The transfer goes on while the dialog is open, since `receive` asks first and awaits
 * the end afterwards. A download stays in `pending`, and so keeps `isBusy` true, until it has
 * ended.
 */
import { copyFile, mkdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { errorCode, errorMessage } from "../../../shared/errors.ts";
import { createQueue } from "../../../shared/queue.ts";
import type { WebHost } from "../../web-pages.ts";
import type { DevToolsSession } from "../devtools-pipe.ts";

interface Download {
  readonly guid: string;
  readonly name: string;
  /** Resolves with whether the file is complete. */
  readonly ended: Promise<boolean>;
  end(isComplete: boolean): void;
  isDeclined: boolean;
}

/** A download goes to a private folder, and leaves it only for the place that the person chooses. */
export class Downloads {
  private readonly session: DevToolsSession;
  private readonly folder: string;
  private readonly host: Pick<WebHost, "pickDownloadPath" | "onDownloadFailed">;
  private readonly pending = new Map<string, Download>();
  /**
   * Downloads whose dialog has not opened yet.
   */
  private readonly unasked = new Set<Download>();
  private readonly enqueue = createQueue();

  constructor(session: DevToolsSession, folder: string, host: Downloads["host"]) {
    this.session = session;
    this.folder = folder;
    this.host = host;
  }

  get isBusy(): boolean {
    return this.pending.size > 0;
  }

  async start(): Promise<void> {
    const { session, folder } = this;
    // Both listeners are in place before the browser is told to send download events.
    session.on("Browser.downloadWillBegin", ({ guid, suggestedFilename }) => {
      let end: Download["end"] = () => {};
      const ended = new Promise<boolean>((resolve) => {
        end = resolve;
      });
      // `basename` drops any folders from the suggested name: "a/b.txt" becomes "b.txt".
      void this.receive({ guid, name: basename(suggestedFilename), ended, end, isDeclined: false });
    });
    session.on("Browser.downloadProgress", ({ guid, state }) => {
      if (state !== "inProgress") this.pending.get(guid)?.end(state === "completed");
    });
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { mode: 0o700 });
    await session.send("Browser.setDownloadBehavior", {
      behavior: "allowAndName",
      downloadPath: folder,
      eventsEnabled: true,
    });
  }

  /** The browser has ended. */
  abandon(): void {
    // Settles every `ended`, or `receive` would wait for progress events that no longer come.
    for (const download of this.pending.values()) download.end(false);
  }

  private async receive(download: Download): Promise<void> {
    const { guid, name } = download;
    const file = join(this.folder, guid);
    this.pending.set(guid, download);
    try {
      const path = await this.ask(download);
      if (path === undefined) return;
      if (await download.ended) await move(file, path);
      else this.host.onDownloadFailed(name, undefined);
    } catch (error) {
      this.host.onDownloadFailed(name, errorMessage(error));
    } finally {
      // Comes before the wait for `ended`, so that a declined download is stopped instead of
      // running to its end. Its file can be removed only after that.
      this.session.post("Browser.cancelDownload", { guid });
      await download.ended;
      this.pending.delete(guid);
      await rm(file, { force: true });
    }
  }

  /** One dialog at a time. Cancelling it also declines those that wait, or a page could raise dialogs for ever. */
  private ask(download: Download): Promise<string | undefined> {
    this.unasked.add(download);
    return this.enqueue(async () => {
      this.unasked.delete(download);
      if (download.isDeclined) return undefined;
      const path = await this.host.pickDownloadPath(download.name);
      // If A's dialog is cancelled while B and C wait, neither gets a dialog. A download that
      // begins later is asked about again.
      if (path === undefined) for (const waiting of this.unasked) waiting.isDeclined = true;
      return path;
    });
  }
}

/** A file that it replaces stays if it fails, for instance because the disk is full. */
async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    // A rename cannot cross file systems. The file is then copied next to its destination under
    // its guid, and a second rename puts it in place.
    if (errorCode(error) !== "EXDEV") throw error;
    const copy = join(dirname(to), basename(from));
    try {
      await copyFile(from, copy);
      await rename(copy, to);
    } finally {
      await rm(copy, { force: true });
    }
  }
}
