/*
 * Lists the terminal section: the shell with a hint below it, the font size, the scrollback and
 * the environment variables.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { numberSetting, textareaSetting } from "../rows/setting-rows.tsx";
import { panelEntry, type SettingsPage } from "../settings-page.ts";
import { ShellHint } from "../terminal/shell-hint.tsx";

export const page: SettingsPage = {
  section: "terminal",
  // The shell is a text area cut down to one row. The environment placeholder contains a line
  // break, so it shows one NAME=value pair per line.
  entries: () => [
    textareaSetting("terminalShell", "settings.terminal.shell", {
      rows: 1,
      isCode: true,
      placeholder: "/bin/zsh",
    }),
    { ...panelEntry("terminalShellHint", "settings.terminal.shellHint", <ShellHint />), isSelfTitled: true },
    numberSetting("terminalFontSize", "settings.terminal.fontSize", { unit: "px" }),
    numberSetting("terminalScrollback", "settings.terminal.scrollback", {
      unit: translate("settings.terminal.scrollback.unit"),
    }),
    textareaSetting("terminalEnv", "settings.terminal.env", {
      isCode: true,
      placeholder: "NODE_ENV=development\nPAGER=cat",
    }),
  ],
};
