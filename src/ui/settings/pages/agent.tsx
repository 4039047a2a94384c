/*
 * Defines the "agent" page: the defaults of new tasks, how the agent behaves while it works, the
 * texts given to it, and the spending limits. Most rows come from the builders in setting-rows,
 * which take a preference key and the prefix of its texts. The four task defaults use their own
 * components instead. The current settings and models are needed only to build the two model
 * lists.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { SparkIcon } from "../../base/controls/icons.tsx";
import { quickPromptsForDisplay } from "../../base/format/default-quick-prompts.ts";
import { gatewayModelChoices, modelChoices } from "../new-tasks/model-options.ts";
import { DefaultBudget, DefaultEffort, DefaultMode, DefaultModel } from "../new-tasks/task-defaults.tsx";
import {
  numberSetting,
  preferenceEntry,
  selectSetting,
  switchSetting,
  textareaSetting,
} from "../rows/setting-rows.tsx";
import type { SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "agent",
  // The saved reviewModel and fallbackModel are passed to the option builders, so a model that is
  // no longer listed still has a row to show as selected.
  entries({ settings, models }) {
    const usd = translate("settings.units.usd");
    // Shared by the review and fallback rows, so both lists are searchable, may be left without a
    // model and have the same icon.
    const modelList = { isSearchable: true, isNullable: true, icon: <SparkIcon size={14} /> };
    // The budget entry spreads preferenceEntry first and sets description after it; the other way
    // round, the general description would win. The review list leaves out local models while the
    // fallback list keeps them. A local model already saved for reviews is therefore treated as
    // unlisted and gets an extra row labelled with its id. Of the four amounts and limits in the
    // number rows, only the daily and monthly limits may be empty.
    return [
      preferenceEntry("defaultModel", "settings.agent.defaultModel", DefaultModel),
      preferenceEntry("mode", "settings.agent.mode", DefaultMode),
      preferenceEntry("effort", "settings.agent.effort", DefaultEffort),
      {
        ...preferenceEntry("defaultBudgetUsd", "settings.agent.defaultBudget", DefaultBudget),
        description: translate("settings.agent.defaultBudget.searchDesc"),
      },
      switchSetting("defaultWorktree", "settings.agent.defaultWorktree"),
      switchSetting("allowSubagents", "settings.agent.allowSubagents"),
      switchSetting("commitMessageSuggestion", "settings.agent.commitSuggestion"),
      selectSetting("enterWhileRunning", "settings.agent.enterWhileRunning", {
        options: [
          {
            value: "queue",
            label: translate("settings.agent.enterWhileRunning.queue"),
            hint: translate("settings.agent.enterWhileRunning.queueHint"),
          },
          {
            value: "steer",
            label: translate("settings.agent.enterWhileRunning.steer"),
            hint: translate("settings.agent.enterWhileRunning.steerHint"),
          },
        ],
      }),
      selectSetting("reviewModel", "settings.agent.reviewModel", {
        ...modelList,
        options: [
          {
            value: "",
            label: translate("settings.agent.reviewModel.defaultOption"),
            hint: translate("settings.agent.reviewModel.defaultHint"),
          },
          ...gatewayModelChoices(models, settings.reviewModel),
        ],
      }),
      selectSetting("fallbackModel", "settings.agent.fallbackModel", {
        ...modelList,
        options: [
          {
            value: "",
            label: translate("settings.agent.fallbackModel.noneOption"),
            hint: translate("settings.agent.fallbackModel.noneHint"),
          },
          ...modelChoices(models, settings.fallbackModel),
        ],
      }),
      textareaSetting("customInstructions", "settings.agent.customInstructions", {
        rows: 5,
        placeholder: translate("settings.agent.customInstructions.placeholder"),
      }),
      textareaSetting("quickPrompts", "settings.agent.quickPrompts", {
        rows: 5,
        placeholder: translate("settings.agent.quickPrompts.placeholder"),
        display: quickPromptsForDisplay,
      }),
      switchSetting("resultLinkHint", "settings.agent.resultLinkHint"),
      numberSetting("budgetWarnPercent", "settings.agent.budgetWarnPercent", {
        unit: translate("settings.units.percent"),
      }),
      numberSetting("lowBalanceUsd", "settings.agent.lowBalanceUsd", { unit: usd }),
      numberSetting("dailyLimitUsd", "settings.agent.dailyLimitUsd", {
        unit: usd,
        isNullable: true,
        placeholder: translate("settings.agent.dailyLimitUsd.placeholder"),
      }),
      numberSetting("monthlyLimitUsd", "settings.agent.monthlyLimitUsd", {
        unit: usd,
        isNullable: true,
        placeholder: translate("settings.agent.monthlyLimitUsd.placeholder"),
      }),
      numberSetting("maxRaceModels", "settings.agent.maxRaceModels", {
        unit: translate("settings.agent.maxRaceModels.unit"),
      }),
    ];
  },
};
