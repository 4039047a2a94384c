import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { englishCatalogue, flattenCatalog, namespaces } from "../../src/shared/texts/catalogue.ts";
import { isSupportedLocale, type LocaleCode } from "../../src/shared/texts/locales.ts";
import { type CatalogueReport, checkCatalogue } from "./catalogue-faults.ts";
import { englishFaults } from "./english-faults.ts";

const folder = fileURLToPath(new URL("../../src/locales", import.meta.url));

/** Checks the texts of every language that has some. */
export async function checkCatalogues(): Promise<ReadonlyMap<LocaleCode, CatalogueReport>> {
  const locales = (await readdir(folder)).filter(isSupportedLocale);
  const reports = locales.map(async (locale) => {
    const catalogue = flattenCatalog(await readBundle(locale));
    const { faults, missing } = checkCatalogue(locale, catalogue, englishCatalogue());
    const more = locale === "en" ? englishFaults(catalogue) : [];
    return [locale, { faults: [...faults, ...more], missing }] as const;
  });
  return new Map(await Promise.all(reports));
}

async function readBundle(locale: LocaleCode): Promise<unknown> {
  const files = new Set(await readdir(join(folder, locale)));
  const present = namespaces.filter((namespace) => files.has(`${namespace}.json`));
  const texts = present.map(async (namespace) => [
    namespace,
    JSON.parse(await readFile(join(folder, locale, `${namespace}.json`), "utf8")),
  ]);
  return Object.fromEntries(await Promise.all(texts));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const [locale, { faults, missing }] of await checkCatalogues()) {
    for (const fault of faults) console.log(fault);
    if (missing.length > 0) console.log(`${locale}: ${missing.length} texts are missing`);
    if (faults.length > 0) process.exitCode = 1;
  }
}
