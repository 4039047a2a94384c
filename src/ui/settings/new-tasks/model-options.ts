import type { Model } from "../../../shared/account/models.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { modelOptions } from "../../base/format/task-options.ts";

/** The chosen model has a row even when the gateway no longer lists it. */
export function modelChoices(models: readonly Model[], chosen: string | null): readonly DropdownOption[] {
  const isUnlisted = chosen && !models.some(({ id }) => id === chosen);
  return [
    ...modelOptions(models),
    ...(isUnlisted ? [{ value: chosen, label: chosen, hint: translate("settings.agent.unlistedHint") }] : []),
  ];
}

/** For work that local agents never do. */
export const gatewayModelChoices = (models: readonly Model[], chosen: string | null) =>
  modelChoices(
    models.filter(({ local }) => !local),
    chosen,
  );
