/*
 * Edits a project's setup script and its list of actions as one draft, which is saved or reverted
 * as a whole. Edits to the fields and rows go into the draft, and the buttons for saving appear
 * once it differs from the stored project. Saving sends the project path together with both
 * values, so neither can be stored without the other.
 */
import type { ProjectAction, ProjectEntry } from "../../../shared/projects/project.ts";
import { Button } from "../../base/controls/button.tsx";
import { PlusIcon } from "../../base/controls/icons.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useCurrentKeys } from "../../base/state/use-with-shortcut.ts";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { Field } from "../lists/inline-form.tsx";
import { Toolbar } from "../lists/list-page.tsx";
import { isSame } from "../preference-edits.ts";
import { DraftActions } from "./draft-actions.tsx";
import { ProjectActionRow } from "./project-action-row.tsx";
import styles from "./projects.module.css";
import { useConfirmedDraft } from "./use-confirmed-draft.ts";

/** The script that prepares new worktrees, and the commands that the person starts by hand. */
export function ProjectEnvironment({ project }: { readonly project: ProjectEntry }) {
  const { t } = useLocale();
  // Missing values become an empty string and an empty list, the same shape as the draft. Without
  // that, a project with nothing set would already count as changed.
  const stored = { setupScript: project.setupScript ?? "", actions: project.actions ?? [] };
  const draft = useConfirmedDraft(
    stored,
    (environment) => window.orvane.saveProjectEnvironment({ path: project.path, ...environment }),
    t("settings.projects.envSavedToast", { name: project.name }),
  );
  const intro = useCurrentKeys(t("settings.projects.actionsDesc"));
  const { setupScript, actions } = draft.value;
  // The script is trimmed for the comparison, so with "npm ci" stored, typing a space after it
  // brings up no buttons. The actions are compared through their JSON text, which makes their
  // order count as well.
  const isChanged = !isSame({ setupScript: setupScript.trim(), actions }, stored);

  // Starts with an empty name, which makes the new row take the focus. The id joins the time and
  // the current list length, so a third action ends in "-2". It must be unique in the list, as it
  // serves as the React key and as the match in replace.
  const add = () =>
    draft.edit({ actions: [...actions, { id: `${Date.now()}-${actions.length}`, name: "", command: "" }] });
  // Swaps in the changed action at its old position and passes the others on as the same objects.
  // The id must therefore stay the same through an edit.
  const replace = (changed: ProjectAction) =>
    draft.edit({ actions: actions.map((action) => (action.id === changed.id ? changed : action)) });

  return (
    <div className={styles.block}>
      <Field label={t("settings.projects.setupScriptLabel")}>
        <TextField
          isCode
          spellCheck={false}
          placeholder={t("settings.projects.setupScriptPlaceholder")}
          value={setupScript}
          onChange={(event) => draft.edit({ setupScript: event.currentTarget.value })}
        />
      </Field>
      <Toolbar title={t("settings.projects.actionsHeading")} intro={intro}>
        <Button isSmall icon={<PlusIcon size={13} />} onClick={add}>
          {t("settings.projects.addAction")}
        </Button>
      </Toolbar>
      {actions.map((action) => (
        <ProjectActionRow
          key={action.id}
          action={action}
          onChange={replace}
          onRemove={() =>
            keepFocusNearby(() => draft.edit({ actions: actions.filter((other) => other !== action) }))
          }
        />
      ))}
      {isChanged && (
        <DraftActions
          draft={draft}
          saveLabel={t("settings.projects.saveEnv")}
          revertLabel={t("settings.projects.revert")}
        />
      )}
    </div>
  );
}
