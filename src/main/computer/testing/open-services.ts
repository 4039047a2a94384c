import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { InputStep, ScreenControl } from "../../../desktop/computer-facilities.ts";
import { StandInDesktop } from "../../../desktop/testing/stand-in.ts";
import { createComputerServices, type ServiceOptions } from "../computer-services.ts";
import { Thumbnails } from "../screen/thumbnails.ts";
import { WaitingApprovals } from "../screen/waiting-approvals.ts";

/** A black screen of 2732 × 1536 points beside another one. It notes the input that it gets. */
class StandInScreen implements ScreenControl {
  /**
   * Steps and plain texts stand in one list, so a test sees the order between them too.
   */
  readonly requests: (readonly InputStep[] | string)[] = [];
  /** Runs during each capture and each request for input. */
  meanwhile = () => {};

  async primaryDisplay() {
    // The origin is not zero, so forgetting the display's offset shows: the left edge is at x
    // 1000.
    return { x: 1000, y: 0, width: 2732, height: 1536 };
  }

  async capture({ width, height }: { width: number; height: number }) {
    this.meanwhile();
    // Three bytes a pixel, zero-filled and hence black: 3 × 2732 × 1536 makes 12,589,056 bytes for
    // the whole screen.
    return { width, height, rgb: Buffer.alloc(3 * width * height) };
  }

  async selectRegion(): Promise<undefined> {}

  async sendInput(steps: readonly InputStep[], signal: AbortSignal): Promise<void> {
    // An aborted request throws before it is noted, so it leaves no trace in `requests`.
    signal.throwIfAborted();
    this.requests.push(steps);
    this.meanwhile();
  }

  async typePlain(text: string): Promise<boolean> {
    this.requests.push(text);
    return true;
  }
}

/** For tests of the other systems. */
export const noWindowsInput: ServiceOptions["windowsInput"] = {
  preStart() {},
  send: () => Promise.reject(new Error("There is no input helper")),
};

/** Computer use of one system on a stand-in desktop. The person has approved the call "approved". */
export async function openServices(options: Pick<ServiceOptions, "platform"> & Partial<ServiceOptions>) {
  const screen = new StandInScreen();
  const screensFolder = await mkdtemp(join(tmpdir(), "screens-"));
  const desktop = new StandInDesktop();
  desktop.screenControl = screen;
  const approvals = new WaitingApprovals();
  // The given options are spread last and so replace these defaults.
  const services = createComputerServices(
    { env: {}, desktop, windowsInput: noWindowsInput, screensDir: async () => screensFolder, ...options },
    { thumbnails: new Thumbnails(), approvals, isApproved: (toolCallId) => toolCallId === "approved" },
  );
  const use = async (
    name: string,
    input: object = {},
    { toolCallId = "call", signal = new AbortController().signal } = {},
  ) => {
    const tool = services.pixelTools.find((each) => each.name === name);
    if (!tool) throw new Error(`There is no tool ${name}`);
    return tool.execute(input, { sessionId: "session", toolCallId, signal });
  };
  // `input` comes after the default, so a test can still ask for a screenshot.
  const act = (input: object, context?: Parameters<typeof use>[2]) =>
    use("computer_action", { screenshot: false, ...input }, context);
  return { ...services, approvals, desktop, screen, screensFolder, use, act };
}
