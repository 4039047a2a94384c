import type { Dirent } from "node:fs";
import { extname, join } from "node:path";
import type { RuleInfo, RuleScope } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import {
  type FileResult,
  type Folder,
  findLinkProblem,
  InstructionFiles,
  openFolder,
} from "./instruction-files.ts";
import { cursorRulesFolder, legacyFolder, mergeWithLegacy, ownFolder } from "./instruction-folders.ts";
import { type ParsedRule, parseRuleFile, ruleSlug } from "./rule-file.ts";

const maxRuleBytes = 256_000;

export interface RuleQuery {
  readonly home: string;
  readonly project?: {
    readonly path: string;
    /** False for a project on a server, whose folders are not read. */
    readonly isLocal: boolean;
    /** As typed in the project's settings. */
    readonly instructions?: string;
  };
  readonly disabledRules: readonly string[];
  readonly readCursorRules: boolean;
}

type RuleFiles = InstructionFiles<ParsedRule>;
type ScannedRule = Omit<RuleInfo, "enabled">;

export const createRuleFiles = (): RuleFiles => new InstructionFiles(maxRuleBytes);

/** The project's typed instructions, its rules, the global rules, and Cursor's rules of the project. */
export async function listRules(files: RuleFiles, query: RuleQuery): Promise<readonly RuleInfo[]> {
  const { home, project, readCursorRules } = query;
  const root = project?.isLocal ? project.path : undefined;
  const scanned = await Promise.all([
    instructionsRule(project),
    root ? scanWithLegacy(files, root, "project", root) : [],
    scanWithLegacy(files, home, "global"),
    root && readCursorRules ? scanRuleFolder(files, cursorRulesFolder(root), "cursor", root) : [],
  ]);
  const disabled = new Set(query.disabledRules);
  const rules = scanned
    .flat()
    .map((rule) => ({ ...rule, enabled: !rule.disabledInFile && !disabled.has(rule.key) }));
  const projectNames = new Set(
    rules.filter((rule) => rule.scope === "project" && rule.enabled).map(({ name }) => name),
  );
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

function instructionsRule(project: RuleQuery["project"]): readonly ScannedRule[] {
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
      readOnly: true,
    },
  ];
}

async function scanWithLegacy(files: RuleFiles, root: string, scope: RuleScope, projectPath?: string) {
  const [own, legacy] = await Promise.all([
    scanRuleFolder(files, ownFolder(root, "rules"), scope, projectPath),
    scanRuleFolder(files, legacyFolder(root, "rules"), scope, projectPath),
  ]);
  return mergeWithLegacy(own, legacy, ({ key }) => key);
}

async function scanRuleFolder(
  files: RuleFiles,
  path: string,
  scope: RuleScope,
  projectPath?: string,
): Promise<readonly ScannedRule[]> {
  const folder = await openFolder(path);
  if (!folder) return [];
  const isCursor = scope === "cursor";
  const entries = folder.entries.filter(({ name }) => (isCursor ? /\.mdc?$/i : /\.md$/i).test(name));
  const rules = await Promise.all(
    entries.map(async (entry): Promise<ScannedRule | undefined> => {
      const filePath = join(folder.realPath, entry.name);
      const result = await readEntry(files, folder, entry, filePath, isCursor ? "cursor" : "own");
      if (result.kind === "missing") return undefined;
      const place = { key: ruleKey(scope, entry.name, projectPath), scope, projectPath };
      if (result.kind === "parsed") return { ...result.value, ...place, filePath, readOnly: isCursor };
      // Listed for its warning alone: it can be neither switched on nor rewritten.
      return {
        ...place,
        name: ruleSlug(entry.name),
        description: "",
        mode: "manual",
        globs: [],
        body: "",
        disabledInFile: true,
        readOnly: true,
        warning: result.reason,
      };
    }),
  );
  return rules.filter((rule) => rule !== undefined);
}

async function readEntry(
  files: RuleFiles,
  folder: Folder,
  entry: Dirent,
  path: string,
  format: "own" | "cursor",
): Promise<FileResult<ParsedRule>> {
  if (entry.isSymbolicLink()) {
    // What a link inside the folder leads to is listed under its own name.
    const reason = await findLinkProblem(folder, path);
    return reason === undefined ? { kind: "missing" } : { kind: "unusable", reason };
  }
  const fallbackName = entry.name.slice(0, entry.name.length - extname(entry.name).length);
  return files.read(folder, path, (text) => parseRuleFile(text, fallbackName, format));
}
