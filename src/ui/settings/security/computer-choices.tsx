/*
 * Two dropdowns that choose the model and the effort for computer use. Both read the current value
 * with `useSetting` and store a new one through `save`, so they keep no state.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { effortOptions } from "../../base/format/task-options.ts";
import { gatewayModelChoices } from "../new-tasks/model-options.ts";
import { RowDropdown } from "../rows/row-dropdown.tsx";
import { useSetting, useSettings } from "../settings-context.ts";

/**
 * Stands in the dropdown for a stored null, which means that no separate model is chosen. It is
 * turned back into null on saving, so it must not equal the id of a real model.
 */
const taskModel = "__task";

export function ComputerModel({ label }: { readonly label: string }) {
  const { save, models } = useSettings();
  const chosen = useSetting("computerModel");
  return (
    <RowDropdown
      label={label}
      searchable
      value={chosen ?? taskModel}
      options={[
        { value: taskModel, label: translate("settings.security.computerModel.taskModel") },
        ...gatewayModelChoices(models, chosen),
      ]}
      onChange={(id) => void save("computerModel", { computerModel: id === taskModel ? null : id })}
    />
  );
}

export function ComputerEffort({ label }: { readonly label: string }) {
  const { save } = useSettings();
  const chosen = useSetting("computerEffort");
  return (
    <RowDropdown
      label={label}
      value={chosen}
      options={effortOptions()}
      onChange={(effort) => void save("computerEffort", { computerEffort: effort as typeof chosen })}
    />
  );
}
