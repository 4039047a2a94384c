import { compileGlob } from "../../../shared/projects/glob.ts";
import { isIgnoredPath } from "../../../shared/projects/ignore-patterns.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { ignorePatternsFor } from "../guard/paths/ignore-files.ts";
import { privateFilesOf } from "../guard/paths/private-files.ts";
import { requireFolder } from "./file-errors.ts";

/** What the person has set for looking at files. */
export type FilePreferences = Pick<
  Preferences,
  "editorLargeFileMB" | "searchMaxResults" | "fileListLimit" | "excludedFolders" | "orvaneIgnorePatterns"
>;

/** Large or internal folders, and what systems leave behind. */
const hiddenNames: ReadonlySet<string> = new Set([
  ".git",
  "node_modules",
  ".next",
  "dist",
  "out",
  "build",
  ".DS_Store",
  ".turbo",
  ".cache",
  "coverage",
  "__pycache__",
  ".venv",
  "venv",
]);

/** Which files of a project are shown. Paths are relative to it, with "/". */
export interface ShownFiles {
  /** Globs for what the person has excluded, with everything below it. */
  readonly excluded: readonly string[];
  /** Whether a directory walk skips this entry. */
  isHidden(path: string): boolean;
  isExcluded(path: string): boolean;
  /** Whether the path is hidden from agents. */
  isPrivate(path: string, isFolder?: boolean): boolean;
}

/** Throws a message for the person if the project's folder is gone. */
export async function readShownFiles(project: string, prefs: FilePreferences): Promise<ShownFiles> {
  await requireFolder(project);
  const excluded = prefs.excludedFolders
    .map((pattern) => pattern.replace(/^\/+|\/+$/g, ""))
    .filter(Boolean)
    .map((pattern) => `**/${pattern}`);
  const matchers = excluded.map((glob) => compileGlob(glob, { hasChoices: true, matchesBelow: true }));
  const isExcluded = (path: string) => matchers.some((matches) => matches(path));
  const { rules, quickFilter } = privateFilesOf(await ignorePatternsFor(prefs.orvaneIgnorePatterns, project));
  return {
    excluded,
    isHidden: (path) => hiddenNames.has(path.slice(path.lastIndexOf("/") + 1)) || isExcluded(path),
    isExcluded,
    isPrivate: (path, isFolder = false) =>
      quickFilter.test(path.toLowerCase()) && isIgnoredPath(path, project, rules, isFolder),
  };
}
