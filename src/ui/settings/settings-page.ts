import type { ReactNode } from "react";
import type { Account } from "../../shared/account/account.ts";
import type { Model } from "../../shared/account/models.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import type { SystemFacilities } from "../../shared/system/facilities.ts";
import type { PlainMessageKey } from "../../shared/texts/message-types.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SectionId } from "./sections.ts";

/** One section of the dialog. Its file lies in the folder "pages" and exports it as `page`. */
export interface SettingsPage {
  readonly section: SectionId;
  /** Its rows in their order. */
  entries(facts: SettingsFacts): readonly SettingsEntry[];
}

/** The facts that decide which rows exist. */
export interface SettingsFacts {
  readonly settings: PublicSettings;
  readonly models: readonly Model[];
  readonly account: Account | undefined;
  /** According to the last account that could be read. */
  readonly isAdmin: boolean;
  /** An administrator has unfolded the rows about the server. */
  readonly isAdvancedOpen: boolean;
  /** Undefined until the desktop has been asked. */
  readonly facilities: SystemFacilities | undefined;
}

export interface SettingsEntry {
  /** Unique in the whole dialog. */
  readonly id: string;
  readonly title: string;
  readonly description?: string;
  /** Extra search terms that the texts don't contain. */
  readonly keywords?: string;
  /** `node` shows title and description itself. */
  readonly isSelfTitled?: boolean;
  /** For a row that is shown only in its section, or only in search results. */
  readonly onlyIn?: "section" | "search";
  readonly node: ReactNode;
}

/** The common prefix of the text keys for a row's title, description and search terms. */
export type RowTexts = PrefixesOf<"title"> & PrefixesOf<"desc"> & PrefixesOf<"keywords">;

type PrefixesOf<Part extends string> = PlainMessageKey extends infer Key
  ? Key extends `${infer Row}.${Part}`
    ? Row
    : never
  : never;

export const entryTexts = (texts: RowTexts) => ({
  title: translate(`${texts}.title`),
  description: translate(`${texts}.desc`),
  keywords: translate(`${texts}.keywords`),
});

/** An entry that is no preference and has no description. */
export const panelEntry = (
  id: string,
  texts: PrefixesOf<"title"> & PrefixesOf<"keywords">,
  node: ReactNode,
): SettingsEntry => ({
  id,
  title: translate(`${texts}.title`),
  keywords: translate(`${texts}.keywords`),
  node,
});
