import type { Unsubscribe } from "../../../../shared/emitter.ts";
import type { Size } from "../../../web-pages.ts";
import { type DevToolsSession, ignoreRefusal, receivedAsBytes } from "../../devtools-pipe.ts";
import { retryBetweenDocuments } from "../retry-between-documents.ts";

const noFrame = Buffer.alloc(0);
/** After this long without a new frame, a dense display gets one picture at its full resolution. */
const sharpenMs = 150;
/** How long a frame of the page's size is waited for before the stream is restarted. The wait then doubles. */
const restartMs = { first: 300, longest: 5_000 };

export interface FrameSource {
  readonly session: DevToolsSession;
  readonly size: Size;
  /** The display has more pixels than the page. Streaming all of them would be several times slower. */
  readonly isDense: boolean;
  onWrongSize(): void;
}

/** Streams the shown page's frames to the window, which always gets only the newest. */
export class FrameFeed {
  /** Below 1 on a phone page that is zoomed out to fit. */
  pageScale = 1;
  private source: FrameSource | undefined;
  private unsubscribe: Unsubscribe | undefined;
  /** The page whose picture the window shows, also while the view is hidden. */
  private pictured: DevToolsSession | undefined;
  private streamed: Buffer = noFrame;
  private undelivered: Buffer | undefined;
  private deliver: ((frame: Buffer) => void) | undefined;
  private sharpenTimer: NodeJS.Timeout | undefined;
  private restartTimer: NodeJS.Timeout | undefined;

  /** Waits for a frame that the window does not have yet. An empty buffer means no picture. */
  readonly next = (): Promise<Buffer> => {
    const { undelivered } = this;
    this.undelivered = undefined;
    if (undelivered) return Promise.resolve(undelivered);
    return new Promise((resolve) => {
      this.deliver = resolve;
    });
  };

  follow(source: FrameSource | undefined): void {
    const former = this.source;
    const isSameSize =
      source?.size.width === former?.size.width && source?.size.height === former?.size.height;
    if (source?.session === former?.session && isSameSize) return;
    this.source = source;
    this.streamed = noFrame;
    clearTimeout(this.sharpenTimer);
    this.cancelRestart();
    this.unsubscribe?.();
    former?.session.post("Page.stopScreencast");
    if (!source) return;

    const { session, size } = source;
    if (session !== this.pictured) this.publish(noFrame);
    this.pictured = session;
    this.unsubscribe = session.on("Page.screencastFrame", ({ data, metadata, sessionId }) => {
      // At once: with a late acknowledgement Chromium 150 can lose the last frame of a change.
      session.post("Page.screencastFrameAck", { sessionId });
      if (!isAbout(size, { width: metadata.deviceWidth, height: metadata.deviceHeight }))
        source.onWrongSize();
      this.pageScale = metadata.pageScaleFactor;
      const frame = receivedAsBytes(data);
      if (isAbout(size, jpegSize(frame))) this.cancelRestart();
      else this.scheduleRestart(source, restartMs.first);
      this.receive(frame, source);
    });
    this.start(source, restartMs.first);
  }

  dispose(): void {
    this.follow(undefined);
    this.publish(noFrame);
  }

  private start(source: FrameSource, waitMs: number): void {
    const { session, size } = source;
    const options = { format: "jpeg", quality: 80, maxWidth: size.width, maxHeight: size.height } as const;
    this.scheduleRestart(source, waitMs);
    retryBetweenDocuments(async () => {
      if (this.source !== source) return;
      session.post("Page.bringToFront");
      await session.send("Page.startScreencast", options);
    }).catch(ignoreRefusal);
  }

  /** Chromium 150 drops frames around a resize, and a page that stands still never sends another by itself. */
  private scheduleRestart(source: FrameSource, waitMs: number): void {
    this.restartTimer ??= setTimeout(() => {
      this.restartTimer = undefined;
      source.session.post("Page.stopScreencast");
      this.start(source, Math.min(waitMs * 2, restartMs.longest));
    }, waitMs).unref();
  }

  private cancelRestart(): void {
    clearTimeout(this.restartTimer);
    this.restartTimer = undefined;
  }

  private receive(frame: Buffer, source: FrameSource): void {
    // Taking the sharp picture makes the browser send the same frame again.
    if (frame.equals(this.streamed)) return;
    this.streamed = frame;
    this.publish(frame);
    clearTimeout(this.sharpenTimer);
    if (source.isDense) this.sharpenTimer = setTimeout(() => void this.sharpen(source), sharpenMs);
  }

  private async sharpen({ session }: FrameSource): Promise<void> {
    const { streamed } = this;
    const options = { format: "jpeg", quality: 90, optimizeForSpeed: true } as const;
    const picture = await session.send("Page.captureScreenshot", options).catch(ignoreRefusal);
    if (picture && this.streamed === streamed) this.publish(receivedAsBytes(picture.data));
  }

  private publish(frame: Buffer): void {
    const { deliver } = this;
    this.deliver = undefined;
    if (deliver) deliver(frame);
    else this.undelivered = frame;
  }
}

const isAbout = (a: Size, b: Size) => Math.abs(a.width - b.width) + Math.abs(a.height - b.height) <= 2;

/** Walks the segments of a JPEG to its frame header. The frame's metadata can describe a later size. */
function jpegSize(jpeg: Buffer): Size {
  for (let at = 2; at + 9 <= jpeg.length; at += 2 + jpeg.readUInt16BE(at + 2)) {
    const marker = jpeg.readUInt16BE(at);
    if (marker >= 0xffc0 && marker <= 0xffc2) {
      return { width: jpeg.readUInt16BE(at + 7), height: jpeg.readUInt16BE(at + 5) };
    }
  }
  return { width: 0, height: 0 };
}
