import { sectionIds } from "./sections.ts";
import type { SettingsPage } from "./settings-page.ts";

/** Every file of the folder "pages", in the order of the sections. A new page is a new file there. */
export const settingsPages: readonly SettingsPage[] = Object.values(
  import.meta.glob<{ readonly page: SettingsPage }>("./pages/*.tsx", { eager: true }),
)
  .map(({ page }) => page)
  .toSorted((one, other) => sectionIds.indexOf(one.section) - sectionIds.indexOf(other.section));
