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

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const locale of await listLanguages()) {
    const { faults, missing } = await checkLanguage(locale);
    for (const fault of faults) console.log(fault);
    if (missing.length > 0)
      console.log(`${locale}: ${missing.length} texts are missing; see "npm run worksheet"`);
    if (faults.length + missing.length > 0) process.exitCode = 1;
  }
}
