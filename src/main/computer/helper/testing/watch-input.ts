/*
 * Opens an X event viewer as the front window and turns its printed reports into a short line of
 * key and button events, which tests compare as one string.
 */
import { spawn } from "node:child_process";
import { onTestFinished } from "vitest";
import { endingWithUs } from "../../../../../tests/support/ending-with-us.ts";
import { endProgram } from "../../../../../tests/support/private-bus.ts";
import type { HelperDesktop } from "./open-helper.ts";

/** Opens a window in front that notes its input, as "+a" and "-a" for a key and "+1@20,30" for a button. */
export async function watchInput({ env, run }: HelperDesktop) {
  // Line buffering makes each report arrive at once; into a pipe the output would otherwise wait
  // for a full buffer.
  const args = ["-oL", "xev", "-geometry", "400x300+0+0", "-event", "keyboard", "-event", "button"];
  const child = spawn(...endingWithUs("stdbuf", args), { env, stdio: ["ignore", "pipe", "ignore"] });
  onTestFinished(() => endProgram(child));
  let output = "";
  child.stdout.on("data", (chunk) => (output += chunk));
  const id = await run("xdotool", "search", "--sync", "--onlyvisible", "--name", "Event Tester");
  const pid = child.pid ?? 0;
  // Sets the process id on the window, so that it can be matched to the pid returned here.
  await run("xprop", "-id", id, "-f", "_NET_WM_PID", "32c", "-set", "_NET_WM_PID", pid);
  await run("xdotool", "windowactivate", "--sync", id);
  // A report spans several lines: the first gives press or release, the next the place on the
  // screen, a later one the key or button.
  const event = /(Press|Release) event.*\n.*root:\((\d+,\d+)\).*\n.*(?:keysym \w+, (\w+)\)|button (\d+))/g;
  return {
    pid,
    events: () =>
      [...output.matchAll(event)]
        .map(
          ([, kind, place, key, button]) => `${kind === "Press" ? "+" : "-"}${key ?? `${button}@${place}`}`,
        )
        .join(" "),
  };
}
