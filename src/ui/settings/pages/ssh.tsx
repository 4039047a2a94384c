/*
 * Fills the SSH section with a single entry that holds the connections component.
 */
import { entryTexts, type SettingsPage } from "../settings-page.ts";
import { SshConnections } from "../ssh/ssh-connections.tsx";

export const page: SettingsPage = {
  section: "ssh",
  entries: () => [{ id: "ssh-connections", ...entryTexts("settings.ssh"), node: <SshConnections /> }],
};
