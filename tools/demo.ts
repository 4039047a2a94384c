/*
 * Plays the demo tour in a window and prints a numbered line for each step, with a screenshot when
 * a folder is given. `run` pulls one step at a time from the `takeTour` generator, while
 * `demoAgent` answers the application's chat requests. A signal ends the run through
 * `interruption`, and leaving `run` in whatever way disposes of `driving`.
 */
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { parseArgs } from "node:util";
import { startDriving } from "../tests/support/driving.ts";
import { takeTour } from "./demo/tour.ts";
import { demoAgent } from "./gateway/demo-agent.ts";

const keyMs = 25;
const lookingMs = 1_800;

/**
 * Carries out a task in the real window, against a stand-in for the gateway: npm run demo [-- --pictures
 * DIR]. Nothing of it touches the person's own Tavrino.
 */
export async function run(args: readonly string[]): Promise<void> {
  const { values } = parseArgs({ args: [...args], options: { pictures: { type: "string" } } });
  const pictures = values.pictures && resolve(values.pictures);
  if (pictures) await mkdir(pictures, { recursive: true });
  const screen = process.env.DISPLAY;
  if (!screen) console.log("There is no screen here, so the window opens on a virtual one.");
  process.env.XAUTHORITY ??= join(homedir(), ".Xauthority");

  // With these handlers a signal no longer ends the process by itself, which leaves time to clean
  // up. The promise stays resolved, so a signal during the pause after a step ends the run at the
  // next race.
  const interruption = new Promise<"interrupted">((resolve) => {
    for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => resolve("interrupted"));
  });
  // A screen that is already there is only lent to the driver, so its `close` does nothing.
  await using driving = await startDriving({
    respond: demoAgent,
    ...(screen && { openDisplay: async () => ({ name: screen, close: async () => {} }) }),
  });
  const { application } = driving;
  let number = 0;
  const tour = takeTour(driving, screen ? keyMs : 0);
  for (;;) {
    const next = tour.next();
    // After an interruption the step fails, because its window closes.
    next.catch(() => {});
    const step = await Promise.race([next, interruption]);
    if (step === "interrupted") return;
    if (step.done) break;
    const shown = step.value;
    number++;
    console.log(`${number}. ${shown}`);
    if (pictures) {
      // Step 1 becomes "01-a-new-person-is-greeted.png"; the padding keeps the files in order when
      // sorted by name.
      const name = `${String(number).padStart(2, "0")}-${shown.toLowerCase().replaceAll(/[^a-z0-9]+/g, "-")}.png`;
      await application.page.screenshot({ path: join(pictures, name) });
    }
    if (screen) await Promise.race([wait(lookingMs), interruption]);
  }
  if (pictures) console.log(`The pictures are in ${pictures}`);
  if (!screen || !process.stdout.isTTY) return;
  console.log("The window stays open for you to try. Close it to end.");
  await Promise.race([application.hasEnded(), interruption]);
}
