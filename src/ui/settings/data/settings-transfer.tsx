/*
 * Exports the settings to a file or imports them from one, and lists by name what an import
 * skipped. Both actions run through `exclusively`, which disables the two buttons while either is
 * at work. A successful import stores its skipped settings in state; rendering turns these into
 * names, removes duplicates and shows a notice if any name is left.
 */
import { useState } from "react";
import type { PreferenceKey } from "../../../shared/settings/preferences.ts";
import type { SkippedSetting } from "../../../shared/settings/transfer.ts";
import { DownloadIcon, UploadIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { ActionRow } from "../rows/action-row.tsx";
import type { SectionId } from "../sections.ts";
import { useSettings } from "../settings-context.ts";

/** Export and import. An empty path in their results means that the file dialog was cancelled. */
export function SettingsTransfer() {
  const { t } = useLocale();
  const { toast, connectionChanged, titleOf } = useSettings();
  const [isRunning, setIsRunning] = useState(false);
  const [skipped, setSkipped] = useState<readonly SkippedSetting[]>([]);

  const exportSettings = async () => {
    const result = await window.orvane.exportSettings();
    if (!result.ok) toast("error", result.error);
    else if (result.path) toast("ok", t("settings.data.transfer.exportedToast"));
  };

  const importSettings = async () => {
    const result = await window.orvane.importSettings();
    if (!result.ok) return toast("error", result.error);
    // Cancelling returns before any state is touched, so the notice of an earlier import stays, as
    // it does after an error.
    if (!result.path) return;
    const { settings, applied, projects, profiles } = result;
    // Replaces the list of the previous import. A result without a list clears it, and the notice
    // goes away.
    setSkipped(result.skipped ?? []);
    connectionChanged(settings);
    toast("ok", t("settings.data.transfer.importedToast", { applied, projects, profiles }));
  };

  // Returns a new function, so nothing runs during rendering. `finally` enables the buttons again
  // even when the action rejects, and the rejection still reaches the caller.
  const exclusively = (action: () => Promise<void>) => () => {
    setIsRunning(true);
    return action().finally(() => setIsRunning(false));
  };

  // Different settings may share a name: if `disabledSkills` and `readClaudeSkills` have no title,
  // both take that of the `skills` section, and the `Set` below keeps it once.
  const nameOf = (setting: SkippedSetting): string | undefined => {
    // These three are not preference keys and have texts of their own. Returning here also narrows
    // `setting` to a key that `sectionsOf` accepts.
    if (setting === "projects" || setting === "projectInstructions" || setting === "projectEnvironment") {
      return t(`settings.data.transfer.skipped.${setting}`);
    }
    // The map is declared further down the module, which works because this is read during
    // rendering, after the module has been evaluated.
    const section = sectionsOf[setting];
    return titleOf(setting) ?? (section && t(`settings.sections.${section}`));
  };
  // Preferences that the application changes by itself have no title.
  const names = new Set(skipped.map(nameOf).filter((name) => name !== undefined));

  return (
    <ActionRow
      title={t("settings.data.transfer.title")}
      description={t("settings.data.transfer.desc")}
      action={
        <>
          <ActionButton
            icon={<DownloadIcon size={13} />}
            disabled={isRunning}
            action={exclusively(exportSettings)}
          >
            {t("settings.data.transfer.export")}
          </ActionButton>
          <ActionButton
            icon={<UploadIcon size={13} />}
            disabled={isRunning}
            action={exclusively(importSettings)}
          >
            {t("settings.data.transfer.import")}
          </ActionButton>
        </>
      }
    >
      {names.size > 0 && (
        <Notice tone="info">
          {t("settings.data.transfer.skipped.note", { settings: [...names].join(", ") })}
        </Notice>
      )}
    </ActionRow>
  );
}

/** Where the preferences without a row of their own are changed. */
const sectionsOf: { readonly [Key in PreferenceKey]?: SectionId } = {
  mcpAlwaysAllow: "mcp",
  disabledSkills: "skills",
  readClaudeSkills: "skills",
  disabledRules: "rules",
  readCursorRules: "rules",
  shortcuts: "shortcuts",
};
