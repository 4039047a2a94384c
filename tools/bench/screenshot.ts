/*
 * Takes 4K screenshots on a private X display and compares them with ImageMagick's import, which
 * scales and encodes the same screen. Each round runs the reference first and then the
 * application's own tool, with a monitor around the latter alone that records how long the event
 * loop was held up. The display has to be painted before the rounds start, and it is closed before
 * its server.
 */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { createScreenControl } from "../../src/desktop/linux/control/screen-control.ts";
import { X11Display } from "../../src/desktop/linux/x11-display.ts";
import { openServices } from "../../src/main/computer/testing/open-services.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { openPrivateDisplay } from "../../tests/support/private-display.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 7;

/** A 4K screen full of detail, scaled and encoded for the model, beside ImageMagick doing the same. */
export async function measure(): Promise<readonly Measurement[]> {
  const server = await openPrivateDisplay("3840x2160");
  // Child programs get only these two variables, so they draw on and read from the private
  // display, not the one the benchmark was started on.
  const env = { PATH: process.env.PATH, DISPLAY: server.name };
  const display = await X11Display.open(env);
  try {
    // Throwing inside the try block still closes the server.
    if (!display) throw new Error("The private display does not answer");
    await runChild("display", ["-window", "root", "-size", "3840x2160", "tile:rose:"], { env });
    const { use, desktop } = await openServices({ platform: "linux" });
    // The tool must get its control over the private display before its first use in the loop.
    desktop.screenControl = await createScreenControl(display);
    const importArgs = ["-silent", "-window", "root", "-resize", "1366x", "-quality", "80", "jpeg:-"];
    const [ours, reference, blocks]: [number[], number[], number[]] = [[], [], []];
    // The first round loads the image library.
    for (let round = 0; round <= rounds; round++) {
      const referenceMs = await timeOf(() => runChild("import", importArgs, { env }));
      // A new monitor for each round keeps the maximum of one screenshot from hiding the others.
      const delay = monitorEventLoopDelay({ resolution: 1 });
      delay.enable();
      const oursMs = await timeOf(() => use("computer_screenshot"));
      delay.disable();
      if (round === 0) continue;
      reference.push(referenceMs);
      ours.push(oursMs);
      // The monitor counts in nanoseconds: a maximum of 12,000,000 becomes 12 ms.
      blocks.push(delay.max / 1e6);
    }
    return [
      {
        name: "screenshot ready for the model",
        unit: "ms",
        ours: median(ours),
        reference: median(reference),
        goal: 1.5,
      },
      { name: "longest block during a screenshot", unit: "ms", ours: median(blocks), goal: 30 },
    ];
  } finally {
    // display is missing when opening it failed, and the server still has to be closed then.
    display?.close();
    await server.close();
  }
}
