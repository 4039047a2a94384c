import type { RuleInfo } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { LiveThread } from "../live-thread.ts";

export type ConfirmRepoRules = (projectPath: string, ruleNames: readonly string[]) => Promise<boolean>;

export type ApprovalStore = Pick<SettingsStore, "isRuleProjectApproved" | "approveRuleProject">;

/** Such text arrives with a downloaded repository, not from the person, and would go out with every task. */
const needsRepoConfirmation = ({ enabled, mode, body, scope }: RuleInfo): boolean =>
  enabled && mode === "always" && body.trim() !== "" && (scope === "project" || scope === "cursor");

/** A yes to a repository's rules is stored permanently; a no holds until the application quits. */
export class RepositoryRules {
  private readonly store: ApprovalStore;
  private readonly confirm: ConfirmRepoRules;
  /** By project. Tasks that start together share one question. */
  private readonly questions = new Map<string, Promise<void>>();

  constructor(store: ApprovalStore, confirm: ConfirmRepoRules) {
    this.store = store;
    this.confirm = confirm;
  }

  /** Resolves when the person has decided about the rules of the thread's project, if there is a need to. */
  async askIfNeeded(thread: LiveThread, rules: readonly RuleInfo[]): Promise<void> {
    const { projectPath } = thread.summary;
    const names = rules.filter(needsRepoConfirmation).map(({ name }) => name);
    if (names.length === 0 || this.store.isRuleProjectApproved(projectPath)) return;
    const question = this.questions.get(projectPath) ?? this.ask(thread, names);
    this.questions.set(projectPath, question);
    await question;
  }

  /** The rules without those that still lack the person's yes. */
  approvedOf(projectPath: string, rules: readonly RuleInfo[]): readonly RuleInfo[] {
    return this.store.isRuleProjectApproved(projectPath)
      ? rules
      : rules.filter((rule) => !needsRepoConfirmation(rule));
  }

  private async ask(thread: LiveThread, names: readonly string[]): Promise<void> {
    const { projectPath } = thread.summary;
    try {
      if (await this.confirm(projectPath, names)) await this.store.approveRuleProject(projectPath);
    } catch (error) {
      console.error("Asking about a repository's rules failed:", error);
    }
    if (this.store.isRuleProjectApproved(projectPath)) this.questions.delete(projectPath);
    else thread.addNotice(translate("core.fixes.rulesNotApproved", { count: names.length }), "warn");
  }
}
