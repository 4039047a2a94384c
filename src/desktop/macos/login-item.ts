/*
 * Makes a command start at login by writing one property list into the person's home folder, and
 * undoes that by deleting it. The label and path are derived once from the name, so that switching
 * off finds the file that switching on wrote. Without a command only switching off works.
 */
import { mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { writeFileAtomic } from "../../shared/node/write-file.ts";
import type { Desktop } from "../desktop.ts";

/** A launch agent, which launchd reads at the next login: see launchd.plist(5). */
export function openLoginItem(
  home: string,
  name: string,
  command: readonly string[] | undefined,
): Desktop["loginItem"] {
  // The name "Editor" gives `app.editor.login`; after a change of name, a file under the old label
  // would no longer be found.
  const label = `app.${name.toLowerCase()}.login`;
  const path = join(home, "Library/LaunchAgents", `${label}.plist`);
  return {
    isAvailable: command !== undefined,
    async set(isOn) {
      // With `force`, switching off an item that was never on is no error.
      if (!isOn) return rm(path, { force: true });
      if (command === undefined) throw new Error("This application can't be started by itself");
      await mkdir(dirname(path), { recursive: true });
      await writeFileAtomic(path, launchAgent(label, command), 0o644);
    },
  };
}

/**
 * The ampersand goes first: replaced last, it would turn the `&lt;` made from "<" into `&amp;lt;`.
 */
const text = (value: string) =>
  `<string>${value.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;")}</string>`;

/** Without "Interactive" launchd throttles the application; without "AbandonProcessGroup" it ends a restart. */
const launchAgent = (label: string, command: readonly string[]) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>${text(label)}
  <key>ProgramArguments</key><array>${command.map(text).join("")}</array>
  <key>RunAtLoad</key><true/>
  <key>ProcessType</key><string>Interactive</string>
  <key>AbandonProcessGroup</key><true/>
</dict>
</plist>
`;
