import { Pill } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import type { SettingsEntry } from "../settings-page.ts";
import { ActionRow } from "./action-row.tsx";

/** Given a reason, the entry keeps its texts and shows the reason instead of its control. */
export const unlessUnavailable = (reason: string | undefined, entry: SettingsEntry): SettingsEntry =>
  reason === undefined
    ? entry
    : { ...entry, isSelfTitled: true, node: <UnavailableRow title={entry.title} reason={reason} /> };

function UnavailableRow({ title, reason }: { readonly title: string; readonly reason: string }) {
  const { t } = useLocale();
  return (
    <ActionRow title={title} description={reason} action={<Pill>{t("settings.unavailable.label")}</Pill>} />
  );
}
