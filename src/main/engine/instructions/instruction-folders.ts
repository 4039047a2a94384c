import { join } from "node:path";

/* `root` is the home folder or a project's folder. */

export type InstructionKind = "skills" | "rules";

/** Where new skills and rules are written. */
export const ownFolder = (root: string, kind: InstructionKind): string => join(root, ".tavrino", kind);

/** The layout of earlier versions, which is still read. */
export const legacyFolder = (root: string, kind: InstructionKind): string => join(root, ".orvaneai", kind);

export const claudeSkillsFolder = (home: string): string => join(home, ".claude", "skills");

export const cursorRulesFolder = (project: string): string => join(project, ".cursor", "rules");

/** The primary entries, then those of the legacy folder whose identity is new. */
export function mergeWithLegacy<Entry>(
  primary: readonly Entry[],
  legacy: readonly Entry[],
  identify: (entry: Entry) => string,
): readonly Entry[] {
  if (legacy.length === 0) return primary;
  const known = new Set(primary.map(identify));
  return [...primary, ...legacy.filter((entry) => !known.has(identify(entry)))];
}
