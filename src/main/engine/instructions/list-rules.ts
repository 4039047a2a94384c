/*
 * Gathers rules from several folders and the project's settings into one list that shows even the
 * rules that don't apply. Each folder entry becomes a rule, a read-only placeholder with a
 * warning, or nothing. Preferences and name clashes are worked out only after all sources are
 * merged, since they depend on the whole list.
 */
import type { Dirent } from "node:fs";
import { extname, join } from "node:path";
import type { RuleInfo, RuleScope } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { FolderReader, FolderScans } from "./folder-scans.ts";
import { cursorRulesFolder, legacyFolder, mergeWithLegacy, ownFolder } from "./instruction-folders.ts";
import { parseRuleFile, ruleSlug } from "./rule-file.ts";

const maxRuleBytes = 256_000;

export interface RuleQuery {
  readonly home: string;
  /**
   * Present for a remote project too, whose typed instructions still count.
   */
  readonly project?: {
    readonly path: string;
    /** False for a project on a server, whose folders are not read. */
    readonly isLocal: boolean;
    /** As typed in the project's settings. */
    readonly instructions?: string;
  };
  /**
   * Keys in the form that `ruleKey` builds.
   */
  readonly disabledRules: readonly string[];
  readonly readCursorRules: boolean;
}

/** The project's typed instructions, its rules, the global rules, and Cursor's rules of the project. */
export async function listRules(
  scans: FolderScans<RuleInfo>,
  query: RuleQuery,
): Promise<readonly RuleInfo[]> {
  const { home, project, readCursorRules } = query;
  // Undefined for a remote project, which skips both its own rules and Cursor's.
  const root = project?.isLocal ? project.path : undefined;
  const scan = (path: string, scope: RuleScope) => {
    // Global rules carry no project, so one key, such as "global:always.md", holds in every
    // project; a project's rule gets "project:/work/app:always.md".
    const from = scope === "global" ? undefined : root;
    return scans.scan(path, { role: scope, project: from }, (entry, folder) =>
      scanEntry(folder, join(path, entry.name), entry, scope, from),
    );
  };
  const scanWithLegacy = async (base: string, scope: RuleScope) => {
    const [own, legacy] = await Promise.all([
      scan(ownFolder(base, "rules"), scope),
      scan(legacyFolder(base, "rules"), scope),
    ]);
    // Keys contain the lower-cased file name, so "Style.md" and "style.md" count as the same rule
    // across the two folders.
    return mergeWithLegacy(own, legacy, ({ key }) => key);
  };
  // The order of this array, not which scan finishes first, sets the order of the list.
  const scanned = await Promise.all([
    instructionsRule(project),
    root ? scanWithLegacy(root, "project") : [],
    scanWithLegacy(home, "global"),
    root && readCursorRules ? scan(cursorRulesFolder(root), "cursor") : [],
  ]);
  const disabled = new Set(query.disabledRules);
  // The preference can only switch off. A rule that its own file disables stays off whatever the
  // preference says.
  const rules = scanned.flat().map((rule) => (disabled.has(rule.key) ? { ...rule, enabled: false } : rule));
  // Built after the preferences are applied, so a switched-off project rule shadows nothing.
  const projectNames = new Set(
    rules.filter((rule) => rule.scope === "project" && rule.enabled).map(({ name }) => name),
  );
  // Shadowing only adds a warning; the rule keeps its `enabled` state. A warning it already has is
  // kept, with the short form in brackets after it.
  return rules.map((rule) => {
    const isShadowed = (rule.scope === "global" || rule.scope === "cursor") && projectNames.has(rule.name);
    if (!isShadowed) return rule;
    const warning = rule.warning
      ? `${rule.warning} (${translate("core.rules.warnings.shadowedShort")})`
      : translate("core.rules.warnings.shadowedByProject");
    return { ...rule, warning };
  });
}

/** What the preference "disabledRules" holds. */
const ruleKey = (scope: RuleScope, fileName: string, projectPath?: string): string =>
  `${scope}:${projectPath ? `${projectPath}:` : ""}${fileName.trim().toLowerCase()}`;

/**
 * Blank or missing instructions give no rule. There is no `filePath`, and the rule is read-only,
 * because its text lives in the settings.
 */
function instructionsRule(project: RuleQuery["project"]): readonly RuleInfo[] {
  const body = project?.instructions?.trim();
  if (!project || !body) return [];
  return [
    {
      key: ruleKey("legacy_project", "project-instructions", project.path),
      name: "proje-talimati",
      description: translate("core.rules.legacyDescription"),
      mode: "always",
      globs: [],
      scope: "legacy_project",
      projectPath: project.path,
      body,
      disabledInFile: false,
      enabled: true,
      readOnly: true,
    },
  ];
}

/**
 * Undefined drops the entry from the list, whereas an entry that can't be used stays visible with
 * its reason.
 */
async function scanEntry(
  folder: FolderReader,
  path: string,
  entry: Dirent,
  scope: RuleScope,
  projectPath?: string,
): Promise<RuleInfo | undefined> {
  const isCursor = scope === "cursor";
  const extension = extname(entry.name);
  if (!(isCursor ? /^\.mdc?$/i : /^\.md$/i).test(extension)) return undefined;
  const place = { key: ruleKey(scope, entry.name, projectPath), scope, projectPath };
  // Listed for its warning alone: it can be neither switched on nor rewritten.
  const unusable = (warning: string): RuleInfo => ({
    ...place,
    name: ruleSlug(entry.name),
    description: "",
    mode: "manual",
    globs: [],
    body: "",
    disabledInFile: true,
    enabled: false,
    readOnly: true,
    warning,
  });

  const link = entry.isSymbolicLink() ? await folder.followLink(path) : undefined;
  if (link?.kind === "own") return undefined;
  if (link?.kind === "unusable") return unusable(link.reason);
  // An update must not put a file into the link's place.
  const filePath = link?.path ?? path;
  // A file can vanish between the listing of its folder and this read; it is then dropped without
  // a warning.
  const file = await folder.read(filePath, maxRuleBytes);
  if (file.kind === "missing") return undefined;
  if (file.kind === "unusable") return unusable(file.reason);
  // Cutting by the extension's length also handles capitals: "Security.MD" gives "Security".
  const rule = parseRuleFile(file.text, entry.name.slice(0, -extension.length), isCursor ? "cursor" : "own");
  // `place` is spread after the parsed rule, so file content can't replace the key or scope.
  // `enabled` reflects the file alone until `listRules` applies the preferences.
  return { ...rule, ...place, filePath, enabled: !rule.disabledInFile, readOnly: isCursor };
}
