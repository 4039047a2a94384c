import { setTimeout as wait } from "node:timers/promises";
import { startDriving } from "../../tests/support/driving.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import { x11Programs } from "../../tests/support/x11-programs.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";

const rounds = 15;
const settleMs = 400;

/** Resolves with the time of the frame that shows the first typed letter. */
const whenTyped = `window.typed = new Promise((resolve) => {
  addEventListener("input", () => requestAnimationFrame(() => resolve(Date.now())), { once: true });
}); undefined`;

/** Prints the time, presses the shortcut, and types on without a pause. The start of xdotool itself is not ours. */
const keys = [
  ..."keydown ctrl keydown alt exec --sync --args 2 date +%s%3N".split(" "),
  ..."key --delay 0 q keyup --delay 0 alt keyup --delay 0 ctrl type --delay 10".split(" "),
  "x".repeat(150),
];

/** From the global shortcut, pressed on the X server, until a letter appears in the quick chat. */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving();
  const { application, gateway } = driving;
  const { run } = x11Programs(application.displayName);
  await application.page.evaluate(
    async (connection) => {
      await window.orvane.saveConnection(connection);
      await window.orvane.setPreferences({ quickChatShortcut: "Control+Alt+Q" });
      await window.orvane.toggleQuickWindow();
    },
    { gatewayUrl: gateway.url, apiKey: gateway.key },
  );
  const quick = await waitFor("the quick chat", () => application.windows()[1]);
  await quick.getByRole("button", { name: /^Model/ }).waitFor();

  const times: number[] = [];
  for (let round = 0; round < rounds; round++) {
    await wait(settleMs);
    await quick.getByRole("button", { name: "Close quick chat" }).click();
    await wait(settleMs);
    await quick.evaluate(whenTyped);
    const pressedAt = Number(await run("xdotool", ...keys));
    times.push((await quick.evaluate<number>("window.typed")) - pressedAt);
  }
  return [{ name: "shortcut to a letter in the quick chat", unit: "ms", ours: median(times), goal: 150 }];
}
