/*
 * Edits one project's lint commands, round limit and timeout as a draft, and sends them to the
 * main process only on an explicit save. The stored config is first turned into form values, with
 * defaults for whatever is missing and the commands joined into one text, and unsaved changes are
 * laid over them. The controls and the suggestion button all write to that same draft. Saving
 * turns the form values back into a config, and the save and cancel buttons show only while that
 * config differs from the stored one.
 */
import { lintLoopLimits } from "../../../shared/projects/lint-loop.ts";
import type { LintLoopConfig, ProjectEntry } from "../../../shared/projects/project.ts";
import { SparkIcon } from "../../base/controls/icons.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { FieldGroup, FieldRow } from "../lists/inline-form.tsx";
import { Toolbar } from "../lists/list-page.tsx";
import { isSame } from "../preference-edits.ts";
import { ActionButton } from "../rows/action-button.tsx";
import { RowDropdown } from "../rows/row-dropdown.tsx";
import { useSettings } from "../settings-context.ts";
import { DraftActions } from "./draft-actions.tsx";
import styles from "./projects.module.css";
import { useConfirmedDraft } from "./use-confirmed-draft.ts";

/**
 * Shared by the marked dropdown option, the suggestion and the fallback for a project without a
 * loop, so that the three agree.
 */
const defaultRounds = lintLoopLimits.maxRounds.default;
const roundChoices = [1, 2, 3, 4, 5];
const timeoutChoices = [30, 60, 120, 180];

/** The commands that check an agent's edits. */
export function ProjectLintLoop({ project }: { readonly project: ProjectEntry }) {
  const { name, path, remote } = project;
  const { t } = useLocale();
  const { toast } = useSettings();
  // A new object on each render, so its identity says nothing about whether the form has changed.
  const stored = toDraft(project.lintLoop);
  // The text is split into commands only when saving, so blank lines and spaces survive while the
  // person types. A refused save keeps the draft.
  const draft = useConfirmedDraft(
    stored,
    (value) => window.orvane.saveProjectLintLoop({ path, lintLoop: fromDraft(value) }),
    t("settings.projects.lintSavedToast", { name }),
  );
  const { enabled, commands, maxRounds, timeoutSec } = draft.value;

  // A rejection is left to ActionButton, which awaits this and shows the error as a toast.
  const suggest = async () => {
    const found = await window.orvane.detectProjectLintCommands(path);
    // Returns before the edit, so commands that are already typed survive a detection that finds
    // nothing.
    if (found.length === 0) return toast("warn", t("settings.projects.noLintDetectedToast"));
    // Replaces the commands but leaves out the timeout, which keeps its drafted or stored value.
    // Nothing is stored until the person saves.
    draft.edit({ enabled: true, commands: found.join("\n"), maxRounds: defaultRounds });
    toast("ok", t("settings.projects.lintSuggestedToast"));
  };

  // Both sides of the comparison at the end go through fromDraft, so a difference in blank lines
  // or outer spaces alone offers no save: "a" and " a\n" both give ["a"].
  return (
    <div className={styles.block}>
      <Toolbar title={t("settings.projects.lintHeading")} intro={t("settings.projects.lintDesc")}>
        {!remote && (
          <ActionButton icon={<SparkIcon size={13} />} action={suggest}>
            {t("settings.projects.suggestFromProject")}
          </ActionButton>
        )}
        <Switch
          label={t("settings.projects.lintEnableAria", { name })}
          checked={enabled}
          onChange={(isOn) => draft.edit({ enabled: isOn })}
        />
      </Toolbar>
      <TextArea
        isCode
        rows={2}
        spellCheck={false}
        aria-label={t("settings.projects.lintCommandsAria", { name })}
        placeholder={t("settings.projects.lintCommandsPlaceholder")}
        value={commands}
        onChange={(event) => draft.edit({ commands: event.currentTarget.value })}
      />
      <FieldRow>
        <FieldGroup label={t("settings.projects.maxRoundsLabel")}>
          <RowDropdown
            label={t("settings.projects.maxRoundsAria")}
            value={String(maxRounds)}
            options={roundChoices.map((count) => ({
              value: String(count),
              label: t("settings.projects.roundsOption", { count }),
              ...(count === defaultRounds && { hint: t("settings.projects.roundsDefaultHint") }),
            }))}
            onChange={(count) => draft.edit({ maxRounds: Number(count) })}
          />
        </FieldGroup>
        <FieldGroup label={t("settings.projects.roundTimeoutLabel")}>
          <RowDropdown
            label={t("settings.projects.roundTimeoutAria")}
            value={String(timeoutSec)}
            options={timeoutChoices.map((sec) => ({
              value: String(sec),
              label: t("settings.projects.timeoutOption", { sec }),
            }))}
            onChange={(sec) => draft.edit({ timeoutSec: Number(sec) })}
          />
        </FieldGroup>
      </FieldRow>
      {!isSame(fromDraft(draft.value), fromDraft(stored)) && (
        <DraftActions
          draft={draft}
          saveLabel={t("settings.projects.confirmAndSave")}
          revertLabel={t("settings.projects.cancel")}
        />
      )}
    </div>
  );
}

/**
 * A project without a loop gives a switched-off form with empty text. The commands ["a", "b"]
 * become "a\nb", which fromDraft splits again, so the two must change together.
 */
const toDraft = (loop: LintLoopConfig | undefined) => ({
  enabled: loop?.enabled ?? false,
  commands: loop?.commands.join("\n") ?? "",
  maxRounds: loop?.maxRounds ?? defaultRounds,
  timeoutSec: loop?.timeoutSec ?? lintLoopLimits.timeoutSec.default,
});

/** The main process stores a loop without commands as switched off. */
const fromDraft = (draft: ReturnType<typeof toDraft>): LintLoopConfig => ({
  ...draft,
  commands: draft.commands
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== ""),
});
