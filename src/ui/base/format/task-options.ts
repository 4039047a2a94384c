import type { Model } from "../../../shared/account/models.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { effortLevels } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { DropdownOption } from "../controls/dropdown.tsx";
import { getPreferences } from "../state/preferences.ts";
import { formatContextSize } from "./format-context-size.ts";

/* The choices for a task. The lists are created on each render, in the current language. */

export const effortOptions = (): readonly (DropdownOption & { readonly hint: string })[] =>
  effortLevels.map((value) => ({
    value,
    label: translate(`panel.composer.effort.${value}.label`),
    hint: translate(`panel.composer.effort.${value}.hint`),
  }));

/** Stands for a task without a spending cap. */
export const noBudget = "none";

const presetsUsd = [0.25, 0.5, 1, 2, 5, 10, 25];

/** An amount of the person's own has a row too, so that the current choice is always among them. */
export function budgetOptions(currentUsd: number | null): readonly DropdownOption[] {
  const isOwn = currentUsd !== null && currentUsd !== 0 && !presetsUsd.includes(currentUsd);
  const amounts = isOwn ? [...presetsUsd, currentUsd].toSorted((a, b) => a - b) : presetsUsd;
  return [
    {
      value: noBudget,
      label: translate("panel.composer.budget.noneLabel"),
      hint: translate("panel.composer.budget.noneHint"),
    },
    ...amounts.map((amount) => ({
      value: String(amount),
      label: formatMoney(amount, getPreferences()),
      hint: translate(
        isOwn && amount === currentUsd
          ? "panel.composer.budget.customHint"
          : "panel.composer.budget.presetHint",
      ),
    })),
  ];
}

export const modelOptions = (models: readonly Model[]): readonly DropdownOption[] =>
  models.map((model) => ({ value: model.id, label: model.name, hint: describeModel(model) }));

function describeModel({ local, provider, capacity }: Model): string {
  if (local) return translate("panel.composer.localAgentHint", { vendor: provider });
  const context = capacity
    ? translate("panel.composer.modelContext", { context: formatContextSize(capacity) })
    : "";
  return [provider, context].filter(Boolean).join(" · ");
}
