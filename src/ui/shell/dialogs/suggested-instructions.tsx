/*
 * Shows the start of an instruction file found in a project and asks whether to save it as the
 * project's instructions. The suggestion in the workbench store both opens the dialog and fills
 * it; cancelling clears it, and buttons for other files ask the project service to suggest one of
 * those instead.
 */
import { maxProjectInstructions } from "../../../shared/projects/project.ts";
import { Button } from "../../base/controls/button.tsx";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./dialogs.module.css";

/**
 * Limits only what is drawn. Of 1,500 characters, the first 1,200 appear, followed by "…" on a
 * line of its own; a text of exactly 1,200 gets no such mark.
 */
const previewLength = 1200;

/** A project brought an instruction file along; the person decides whether agents get it. */
export function SuggestedInstructions() {
  const { t, bcp47 } = useLocale();
  const { store, projects } = useWorkbench();
  const suggestion = useWorkbenchState((state) => state.suggestedInstructions);
  if (!suggestion) return null;
  // The truncated flag comes with the suggestion and concerns the limit for saved instructions,
  // not the shorter preview. Without other files, the empty default leaves out their buttons.
  const { sourceFile: file, content, truncated, otherFiles = [] } = suggestion;
  return (
    <ConfirmDialog
      title={t("wb.app.suggestedInstructionsTitle", { file })}
      confirmLabel={t("wb.app.saveAsInstructions")}
      body={
        <>
          <p>{t("wb.app.suggestedInstructionsBody", { file })}</p>
          {truncated && (
            <p className={styles.note}>
              {t("wb.app.suggestedInstructionsTruncated", {
                limit: maxProjectInstructions.toLocaleString(bcp47),
              })}
            </p>
          )}
          {otherFiles.length > 0 && (
            <div className={styles.others}>
              {otherFiles.map((other) => (
                <Button key={other} isSmall onClick={() => void projects.suggestOtherInstructions(other)}>
                  {t("panel.fixes.instructions.useOther", { file: other })}
                </Button>
              ))}
            </div>
          )}
          <pre className={styles.preview}>
            {content.slice(0, previewLength)}
            {content.length > previewLength && "\n…"}
          </pre>
        </>
      }
      onCancel={() => store.set({ suggestedInstructions: undefined })}
      onConfirm={projects.saveSuggestedInstructions}
    />
  );
}
