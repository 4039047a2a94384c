import type { ProjectEntry } from "../projects/project.ts";
import type { PreferenceKey, Preferences } from "./preferences.ts";
import type { PublicSettings } from "./public-settings.ts";

/** Settings that a person takes to another computer. They never hold a key. */
export interface SettingsExportFile {
  /** Marks the file. */
  readonly orvaneSettings: 1;
  readonly note: string;
  readonly preferences: Preferences;
  readonly projects: readonly ProjectEntry[];
  readonly profiles: readonly { readonly name: string; readonly gatewayUrl: string }[];
}

/** `projects` stands for those whose folder isn't here. */
export type SkippedSetting = PreferenceKey | "projects" | "projectInstructions" | "projectEnvironment";

export interface SettingsImportResult {
  /** How many preferences changed, and how many projects and profiles came in. */
  readonly applied: number;
  readonly projects: number;
  readonly profiles: number;
  readonly settings: PublicSettings;
  /** Empty when the person cancelled. */
  readonly path: string;
  /** What was left out and differs here; absent when the person cancelled. */
  readonly skipped?: readonly SkippedSetting[];
}
