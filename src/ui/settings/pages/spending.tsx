/*
 * Lists the spending section: the summary, the currency choice, an exchange rate where one is
 * needed, and a closing note. The entries depend on the current settings, because the chosen
 * currency decides whether the rate row exists.
 */
import { currencySymbol } from "../../../shared/account/money.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { FinePrint } from "../lists/list-page.tsx";
import { numberSetting, selectSetting } from "../rows/setting-rows.tsx";
import { entryTexts, panelEntry, type SettingsPage } from "../settings-page.ts";
import { SpendSummary } from "../spending/spend-summary.tsx";

export const page: SettingsPage = {
  section: "spending",
  // With "USD" the rate row is absent, as there is nothing to convert. With "EUR" it appears, and
  // its unit is the symbol that currencySymbol derives from the same settings.
  entries: ({ settings }) => [
    { id: "spend-summary", ...entryTexts("settings.spending.summary"), node: <SpendSummary /> },
    selectSetting("currency", "settings.spending.currency", {
      options: [
        { value: "USD", label: translate("settings.spending.currency.usd") },
        { value: "TRY", label: translate("settings.spending.currency.try") },
        { value: "EUR", label: translate("settings.spending.currency.eur") },
      ],
    }),
    ...(settings.currency === "USD"
      ? []
      : [numberSetting("usdRate", "settings.spending.usdRate", { unit: currencySymbol(settings) })]),
    panelEntry(
      "spend-note",
      "settings.spending.note",
      <FinePrint>{translate("settings.spending.note.desc")}</FinePrint>,
    ),
  ],
};
