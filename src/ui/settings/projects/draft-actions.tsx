/*
 * Shows the save and revert buttons of a draft, with its error above them if there is one. The
 * parent decides when to mount it, and the draft object supplies both the actions and the
 * progress. While a save is running, the save label changes and reverting is disabled, so the
 * draft can't be reverted halfway through.
 */
import { Button } from "../../base/controls/button.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useReturnFocus } from "../../base/controls/return-focus.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ButtonRow } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import type { ConfirmedDraft } from "./use-confirmed-draft.ts";

export interface DraftActionsProps {
  /**
   * Only error, isSaving, save and revert are used here, so a draft of any kind of value fits.
   */
  readonly draft: Omit<ConfirmedDraft<unknown>, "value" | "edit">;
  readonly saveLabel: string;
  readonly revertLabel: string;
}

/** Shown while a draft differs from what is stored. Afterwards the focus returns to where the edit began. */
export function DraftActions({ draft, saveLabel, revertLabel }: DraftActionsProps) {
  const { t } = useLocale();
  useReturnFocus();
  return (
    <>
      {draft.error && <Notice tone="error">{draft.error}</Notice>}
      <ButtonRow>
        <ActionButton look="primary" action={draft.save}>
          {draft.isSaving ? t("settings.projects.saving") : saveLabel}
        </ActionButton>
        <Button isSmall disabled={draft.isSaving} onClick={draft.revert}>
          {revertLabel}
        </Button>
      </ButtonRow>
    </>
  );
}
