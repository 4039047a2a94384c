/*
 * Provides the dropdown rows for the model, mode, effort and budget that a new task starts with.
 * Each component reads its saved preference with useSetting and writes a new choice through save
 * from the settings context, keeping no state of its own. Dropdown values are strings, so a
 * preference that may be null is swapped for a marker value on the way in and turned back into
 * null on the way out.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { BudgetInput } from "../../base/controls/budget-input.tsx";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { DollarIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { modeOptions, modeText } from "../../base/format/mode-options.ts";
import { budgetOptions, effortOptions, noBudget } from "../../base/format/task-options.ts";
import { RowDropdown } from "../rows/row-dropdown.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { modelChoices } from "./model-options.ts";
import styles from "./new-tasks.module.css";

/* What a new task starts with. */

interface ChoiceProps {
  readonly label: string;
}

/**
 * Stands for a null defaultModel inside the dropdown and is never saved itself.
 */
const automatic = "__auto";

export function DefaultModel({ label }: ChoiceProps) {
  const { save, models } = useSettings();
  const chosen = useSetting("defaultModel");
  return (
    <RowDropdown
      label={label}
      searchable
      icon={<SparkIcon size={14} />}
      value={chosen ?? automatic}
      options={[
        {
          value: automatic,
          label: translate("settings.agent.autoModel"),
          hint: translate("settings.agent.autoModelHint"),
        },
        ...modelChoices(models, chosen),
      ]}
      onChange={(id) => void save("defaultModel", { defaultModel: id === automatic ? null : id })}
    />
  );
}

export function DefaultMode({ label }: ChoiceProps) {
  const { save } = useSettings();
  const chosen = useSetting("mode");
  const { allowedModes } = useSetting("managed");
  const options = modeOptions.map(({ value }): DropdownOption => {
    const option = { value, label: modeText(value, "label") };
    // Checked first, so a mode the policy forbids shows the administrator hint even if it is the
    // saved one. Without an allowedModes list, nothing is restricted here.
    if (allowedModes && !allowedModes.includes(value)) {
      return { ...option, disabled: true, hint: translate("panel.mode.offByAdmin") };
    }
    // Full access is not offered as a new default: it has to be chosen for each task.
    if (value === "full" && chosen !== "full") {
      return { ...option, disabled: true, hint: translate("settings.agent.fullModeDisabledHint") };
    }
    // "full" gets here only when it is already the saved default, so its row then stays
    // selectable.
    return { ...option, hint: modeText(value, "hint") };
  });
  return (
    <RowDropdown
      label={label}
      value={chosen}
      options={options}
      onChange={(mode) => void save("mode", { mode: mode as typeof chosen })}
    />
  );
}

export function DefaultEffort({ label }: ChoiceProps) {
  const { save } = useSettings();
  const chosen = useSetting("effort");
  return (
    <RowDropdown
      label={label}
      value={chosen}
      options={effortOptions()}
      onChange={(effort) => void save("effort", { effort: effort as typeof chosen })}
    />
  );
}

export function DefaultBudget({ label }: ChoiceProps) {
  const { save } = useSettings();
  const amount = useSetting("defaultBudgetUsd");
  // Shared by the dropdown and the free input, so both save the same preference. Picking "5" saves
  // the number 5, and picking noBudget saves null.
  const set = (defaultBudgetUsd: number | null) => void save("defaultBudgetUsd", { defaultBudgetUsd });
  return (
    <div className={styles.budget}>
      <RowDropdown
        label={label}
        icon={<DollarIcon size={14} />}
        value={amount === null ? noBudget : String(amount)}
        options={budgetOptions(amount)}
        onChange={(value) => set(value === noBudget ? null : Number(value))}
      />
      <BudgetInput valueUsd={amount} onApply={set} />
    </div>
  );
}
