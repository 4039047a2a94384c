/*
 * Loads the rules for the chosen project scope and arranges the folder buttons, the imports, the
 * form and the cards around that list. Creating, importing and editing a rule end in the same
 * reload. Whether a project can take rules is read from the loaded list and not from the selection
 * alone, so the project's buttons appear only after an answer has come.
 */
import { useCallback, useState } from "react";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CardList } from "../lists/card-list.tsx";
import { AddButton, ButtonRow, EmptyState, Stack } from "../lists/list-page.tsx";
import { ScopeBar, useProjectScope } from "../lists/scope-bar.tsx";
import { useSettingsStamp } from "../lists/use-disabled-keys.ts";
import { useForm } from "../lists/use-form.ts";
import { ActionButton } from "../rows/action-button.tsx";
import { useQuery } from "../use-query.ts";
import { ImportButtons } from "./import-buttons.tsx";
import { RuleCard } from "./rule-card.tsx";
import { newRuleFields, RuleForm } from "./rule-form.tsx";

export function RulesManager() {
  const { t, locale } = useLocale();
  const [projectPath, setProjectPath] = useProjectScope("first-project");
  // Serves as a dependency of load: a change to one of these settings gives useQuery a new
  // function to run.
  const stamp = useSettingsStamp("disabledRules", "readCursorRules", "projects");
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer depends on these settings and on the language
  const load = useCallback(() => window.orvane.rulesList(projectPath), [projectPath, stamp, locale]);
  // An absent list and an empty one mean different things below: without a list the spinner shows,
  // and with zero rules the text for an empty list does.
  const { value: list, reload } = useQuery(load);
  // A project on a server has no folder for rules.
  const folderProject = list?.projectDir ? projectPath : undefined;
  // The form keeps its values between openings.
  const form = useForm(newRuleFields);
  const [isFormOpen, setIsFormOpen] = useState(false);

  const openForm = () => {
    // The kept scope may stem from another project, so it is chosen anew at each opening. Without
    // a project that can take rules it becomes "global", since the form disables the project
    // option then.
    form.change({ scope: folderProject ? "project" : "global" });
    // The form object lives here and not in RuleForm, so an error from an earlier attempt would
    // still be there after closing and opening again.
    form.clearError();
    setIsFormOpen(true);
  };
  // The path serves only as the tooltip. The request names the folder by its scope and the
  // selected project.
  const folderButton = (scope: "project" | "global", path: string | undefined) => (
    <ActionButton
      icon={<ExternalLinkIcon size={13} />}
      title={path}
      action={async () => {
        const answer = await window.orvane.rulesOpenFolder({ scope, projectPath });
        if (!answer.ok) throw new Error(answer.error);
      }}
    >
      {t(`settings.rules.${scope}FolderBtn`)}
    </ActionButton>
  );

  return (
    <Stack>
      <Notice tone="info">{t("settings.rules.infoBanner")}</Notice>
      <ScopeBar
        label={t("settings.rules.projectScopeAria")}
        projectPath={projectPath}
        globalOption={{ label: t("settings.rules.globalOnlyOption"), hint: list?.globalDir }}
        projectLabel={(name) => name}
        onChange={setProjectPath}
      >
        <AddButton disabled={isFormOpen} onClick={openForm}>
          {t("settings.rules.newRuleBtn")}
        </AddButton>
      </ScopeBar>
      <ButtonRow>
        {folderProject && folderButton("project", list?.projectDir)}
        {folderButton("global", list?.globalDir)}
        {folderProject && <ImportButtons projectPath={folderProject} onImported={reload} />}
      </ButtonRow>
      {isFormOpen && (
        <RuleForm
          form={form}
          projectPath={folderProject}
          onCreated={reload}
          onClose={() => setIsFormOpen(false)}
        />
      )}
      {!list && (
        <EmptyState>
          <Spinner size={14} />
          {t("settings.rules.scanning")}
        </EmptyState>
      )}
      {list?.rules.length === 0 && <EmptyState>{t("settings.rules.empty")}</EmptyState>}
      {list && list.rules.length > 0 && (
        <CardList label={t("settings.rules.manager.title")}>
          {list.rules.map((rule) => (
            <RuleCard key={rule.key} rule={rule} onUpdated={reload} />
          ))}
        </CardList>
      )}
    </Stack>
  );
}
