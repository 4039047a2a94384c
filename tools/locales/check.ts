/*
 * Reads a language's files, runs the shared checks on them and adds the English rules for `en`.
 * Imported, it only offers its functions; started as a script, it prints the faults of one
 * language after another, then the gaps in the translations. Faults set the exit code to 1, while
 * gaps alone leave it as it is.
 */
import { fileURLToPath } from "node:url";
import { englishCatalogue } from "../../src/shared/texts/catalogue.ts";
import type { LocaleCode } from "../../src/shared/texts/locales.ts";
import { type CatalogueReport, checkCatalogue } from "./catalogue-faults.ts";
import { englishFaults } from "./english-faults.ts";
import { listLanguages, readCatalogue, readRules } from "./language-files.ts";

export async function checkLanguage(locale: LocaleCode): Promise<CatalogueReport> {
  const catalogue = await readCatalogue(locale);
  const { faults, missing } = checkCatalogue(locale, catalogue, englishCatalogue(), await readRules(locale));
  return { faults: [...faults, ...(locale === "en" ? englishFaults(catalogue) : [])], missing };
}

/** A line for each language that lacks texts. A window shows the English ones, but a release needs them all. */
export async function listMissingTranslations(): Promise<readonly string[]> {
  const reports = (await listLanguages()).map(async (locale) => {
    const { missing } = await checkLanguage(locale);
    // Five missing keys are shown as "lacks 5", the first three names and an ellipsis; three are
    // named in full.
    const more = missing.length > 3 ? ", …" : "";
    return missing.length > 0
      ? [`${locale} lacks ${missing.length}: ${missing.slice(0, 3).join(", ")}${more}`]
      : [];
  });
  return (await Promise.all(reports)).flat();
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const locale of await listLanguages()) {
    const { faults } = await checkLanguage(locale);
    for (const fault of faults) console.log(fault);
    if (faults.length > 0) process.exitCode = 1;
  }
  for (const line of await listMissingTranslations()) console.log(line);
}
