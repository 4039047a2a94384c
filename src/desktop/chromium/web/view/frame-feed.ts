import type { Unsubscribe } from "../../../../shared/emitter.ts";
import type { Size } from "../../../web-pages.ts";
import { type DevToolsSession, ignoreRefusal, receivedAsBytes } from "../../devtools-pipe.ts";
import { retryBetweenDocuments } from "../retry-between-documents.ts";

const noFrame = Buffer.alloc(0);
/** After this long without a new frame, a dense display gets one picture at its full resolution. */
const sharpenMs = 150;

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
    this.unsubscribe?.();
    former?.session.post("Page.stopScreencast");
    if (!source) return;

    const { session, size } = source;
    if (session !== this.pictured) this.publish(noFrame);
    this.pictured = session;
    this.unsubscribe = session.on("Page.screencastFrame", ({ data, metadata, sessionId }) => {
      // At once: with a late acknowledgement the last frame of a change can be lost.
      session.post("Page.screencastFrameAck", { sessionId });
      const deviation =
        Math.abs(metadata.deviceWidth - size.width) + Math.abs(metadata.deviceHeight - size.height);
      if (deviation > 2) source.onWrongSize();
      this.pageScale = metadata.pageScaleFactor;
      this.receive(receivedAsBytes(data), source);
    });
    const options = { format: "jpeg", quality: 80, maxWidth: size.width, maxHeight: size.height } as const;
    retryBetweenDocuments(async () => {
      if (this.source !== source) return;
      session.post("Page.bringToFront");
      await session.send("Page.startScreencast", options);
    }).catch(ignoreRefusal);
  }

  dispose(): void {
    this.follow(undefined);
    this.publish(noFrame);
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
