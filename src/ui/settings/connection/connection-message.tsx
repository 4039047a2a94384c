/*
 * Shows the message in the connection store as a notice, or nothing while it is empty.
 */
import { Notice } from "../../base/controls/notice.tsx";
import { useStore } from "../../base/state/store.ts";
import { useSettings } from "../settings-context.ts";

/** How the last attempt to connect went. */
export function ConnectionMessage() {
  const { connection } = useSettings();
  const message = useStore(connection.store, (state) => state.message);
  // A warning that accompanies a successful connection leaves `saving` at "saved", so it appears
  // in the "info" tone.
  const isError = useStore(connection.store, ({ saving }) => saving === "error");
  return message ? <Notice tone={isError ? "error" : "info"}>{message}</Notice> : null;
}
