/*
 * Shows the skills for the chosen scope and lets a person reload them, add an example skill or
 * open a skill folder. The project path picked in the scope bar drives all of it: it is part of
 * the query that loads the list, and it goes along with the create and open calls. Work on the
 * disk is left to `window.orvane`; answers with `ok: false` are turned into thrown errors inside
 * the actions of the buttons. A successful creation reloads the list through the same query that
 * filled it.
 */
import { useCallback, useState } from "react";
import { exampleSkillText } from "../../../shared/settings/example-skill.ts";
import type { SkillScope } from "../../../shared/settings/skills.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon, PlusIcon, RefreshIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CardList } from "../lists/card-list.tsx";
import { CodeBlock } from "../lists/card-parts.tsx";
import { ButtonRow, EmptyState, FinePrint, Stack } from "../lists/list-page.tsx";
import { ScopeBar, useProjectScope } from "../lists/scope-bar.tsx";
import { useSettingsStamp } from "../lists/use-disabled-keys.ts";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import { SkillCard } from "./skill-card.tsx";

export function SkillsManager() {
  const { t, locale } = useLocale();
  const { toast } = useSettings();
  // An empty path stands for the global scope alone; the hint, the example and the list all follow
  // this one value.
  const [projectPath, setProjectPath] = useProjectScope("first-project");
  // `stamp` and `locale` are not read by `load`; they only give it a new identity, which is what
  // makes `useQuery` load again.
  const stamp = useSettingsStamp("disabledSkills", "readClaudeSkills");
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer depends on these settings and on the language
  const load = useCallback(() => window.orvane.skillsList(projectPath), [projectPath, stamp, locale]);
  // `list` is undefined until the first answer, so neither the empty state nor the cards show
  // before it.
  const { value: list, isLoading, reload } = useQuery(load);

  const addExample = async () => {
    // With a project path the example goes to "project", without one to "global".
    const answer = await window.orvane.skillsCreateExample({
      scope: projectPath ? "project" : "global",
      projectPath,
    });
    // Leaves before the reload and the toast, so that success is announced only for an example
    // that was created.
    if (!answer.ok) throw new Error(answer.error);
    await reload();
    toast("ok", t("settings.skills.exampleCreatedToast"));
  };
  // `path` serves only as the button's tooltip. The call sends the scope and the project path
  // instead, so the folder is resolved on the other side.
  const folderButton = (scope: SkillScope, path: string | undefined, label: string) => (
    <ActionButton
      icon={<ExternalLinkIcon size={13} />}
      title={path}
      action={async () => {
        const answer = await window.orvane.skillsOpenFolder({ scope, projectPath });
        if (!answer.ok) throw new Error(answer.error);
      }}
    >
      {label}
    </ActionButton>
  );

  // The global folder button is there from the start, without a tooltip until the list arrives;
  // the other two need their directory in the answer. A card's key joins scope and file path,
  // which keeps the same path in two scopes apart.
  return (
    <Stack>
      <ScopeBar
        label={t("settings.skills.scopeLabel")}
        projectPath={projectPath}
        globalOption={{ label: t("settings.skills.scopeOnlyGlobal") }}
        projectLabel={(name) => t("settings.skills.scopeProjectAndGlobal", { name })}
        onChange={setProjectPath}
      >
        <ActionButton
          icon={<RefreshIcon size={13} />}
          isBusy={isLoading}
          disabled={isLoading}
          action={reload}
        >
          {t(isLoading ? "settings.skills.loading" : "settings.skills.reload")}
        </ActionButton>
        <ActionButton
          look="primary"
          icon={<PlusIcon size={13} />}
          title={t(
            projectPath ? "settings.skills.addExampleProjectHint" : "settings.skills.addExampleGlobalHint",
          )}
          action={addExample}
        >
          {t("settings.skills.addExample")}
        </ActionButton>
      </ScopeBar>
      <ButtonRow>
        {folderButton("global", list?.globalDir, t("settings.skills.openGlobalFolder"))}
        {list?.projectDir && folderButton("project", list.projectDir, t("settings.skills.openProjectFolder"))}
        {list?.claudeDir && folderButton("claude", list.claudeDir, t("settings.skills.openClaudeFolder"))}
      </ButtonRow>
      <FormatExample />
      {list?.skills.length === 0 && <EmptyState>{t("settings.skills.empty")}</EmptyState>}
      {list && list.skills.length > 0 && (
        <CardList label={t("settings.skills.manager.title")}>
          {list.skills.map((skill) => (
            <SkillCard key={`${skill.scope} ${skill.filePath}`} skill={skill} />
          ))}
        </CardList>
      )}
    </Stack>
  );
}

/**
 * Keeps its own open state, so showing or hiding the format does not render the list again. The
 * example text is built only while it is open.
 */
function FormatExample() {
  const { t } = useLocale();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <FinePrint>
        {t("settings.skills.storageNote")}{" "}
        <Button look="link" isSmall aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          {t(isOpen ? "settings.skills.hideFormat" : "settings.skills.showFormat")}
        </Button>
      </FinePrint>
      {isOpen && (
        <>
          <FinePrint>{t("settings.skills.formatIntro")}</FinePrint>
          <CodeBlock>{exampleSkillText()}</CodeBlock>
        </>
      )}
    </>
  );
}
