import { createContext, useContext } from "react";
import type { Account } from "../../shared/account/account.ts";
import type { Model } from "../../shared/account/models.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { useStore } from "../base/state/store.ts";
import type { ConnectionForm } from "./connection-form.ts";
import type { EditsState, PreferenceEdits } from "./preference-edits.ts";
import type { SectionId } from "./sections.ts";

/** The account as the window last read it. */
export interface AccountState {
  readonly account: Account | undefined;
  /** The error of the last read; empty when it succeeded. */
  readonly error: string;
  readonly isRefreshing: boolean;
}

/** True while the account is being read for the first time. */
export const isAccountLoading = ({ account, error, isRefreshing }: AccountState): boolean =>
  !account && (isRefreshing || !error);

/** What every row of the dialog can use. */
export interface SettingsContextValue {
  /** The shown settings, save statuses and drafts. `useSetting` reads one setting. */
  readonly store: PreferenceEdits["store"];
  readonly save: PreferenceEdits["save"];
  readonly setDraft: PreferenceEdits["setDraft"];
  /** Applies the settings that an operation of the main process returned. */
  take(settings: PublicSettings): void;
  /** Reads the settings again, after an operation that doesn't return them. */
  reload(): Promise<void>;
  /** Like `take`, after another address, key or account has come into use. */
  connectionChanged(settings: PublicSettings): void;
  readonly connection: ConnectionForm;
  readonly models: readonly Model[];
  readonly account: AccountState;
  refreshAccount(): void;
  resetLayout(): void;
  /** These two close the dialog. */
  openThread(threadId: string): void;
  openFile(root: string, path: string): void;
  openSection(section: SectionId): void;
  /** The title of a row, by its id. */
  titleOf(entryId: string): string | undefined;
  toast(tone: "ok" | "warn" | "error", text: string): void;
}

export const SettingsContext = createContext<SettingsContextValue | undefined>(undefined);

export function useSettings(): SettingsContextValue {
  const settings = useContext(SettingsContext);
  if (!settings) throw new Error("Rows of settings stand in the settings dialog.");
  return settings;
}

/** One of the settings; the component renders again only when it changes. */
export const useSetting = <Key extends keyof PublicSettings>(key: Key): PublicSettings[Key] =>
  useEdits(({ settings }) => settings[key]);

export const useEdits = <Part>(select: (state: EditsState) => Part): Part =>
  useStore(useSettings().store, select);
