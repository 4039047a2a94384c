/*
 * Draws one saved SSH connection as a card with its address, the number of projects that use it,
 * and buttons to test, edit and remove it. Testing and editing are handed to the parent, which
 * also owns the test state; removing happens here, behind a confirmation. The settings returned by
 * the removal go back into the shared settings through `take`.
 */
import { useState } from "react";
import { type SshConnection, sshAddress } from "../../../shared/projects/ssh.ts";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { RefreshIcon, TerminalIcon } from "../../base/controls/icons.tsx";
import { Tag } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardCode, EditButton, RemoveButton } from "../lists/card-list.tsx";
import { ResultLine } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import type { TestState } from "./use-connection-tests.ts";

export interface SshCardProps {
  readonly connection: SshConnection;
  /**
   * Undefined as long as this connection has not been tested since the list was mounted.
   */
  readonly state: TestState | undefined;
  onTest(): Promise<void>;
  onEdit(): void;
}

export function SshCard({ connection, state, onTest, onEdit }: SshCardProps) {
  const { id, name, identityFile } = connection;
  const { t } = useLocale();
  const { take, toast } = useSettings();
  // Projects without a `remote` compare undefined with the id and drop out. The count feeds both
  // the badge and the warning in the removal dialog, and at 0 both disappear.
  const count = useSetting("projects").filter(({ remote }) => remote?.connectionId === id).length;
  const [isRemoving, setIsRemoving] = useState(false);
  const isTesting = state === "testing";

  // The toast comes after the awaited call, so a rejected removal announces nothing.
  const remove = async () => {
    take(await window.orvane.sshRemove(id));
    toast("ok", t("settings.ssh.removedToast"));
  };

  // `state` is either the word "testing" or a result, so the result line is drawn only when no
  // test is running. An earlier result therefore disappears as soon as a new test starts.
  return (
    <Card
      icon={<TerminalIcon size={16} />}
      title={name}
      badges={
        <>
          <Tag isCode>{sshAddress(connection)}</Tag>
          {count > 0 && <Tag>{t("settings.ssh.folderCount", { count })}</Tag>}
        </>
      }
      details={identityFile && <CardCode>{identityFile}</CardCode>}
      actions={
        <>
          <ActionButton
            aria-label={t("settings.ssh.testAria", { name })}
            icon={<RefreshIcon size={13} />}
            isBusy={isTesting}
            disabled={isTesting}
            action={onTest}
          >
            {t(`settings.ssh.${isTesting ? "testing" : "test"}`)}
          </ActionButton>
          <EditButton
            label={t("settings.ssh.editAria", { name })}
            hint={t("settings.ssh.edit")}
            onClick={onEdit}
          />
          <RemoveButton
            label={t("settings.ssh.removeAria", { name })}
            hint={t("settings.ssh.remove")}
            onClick={() => setIsRemoving(true)}
          />
        </>
      }
    >
      {!isTesting && <ResultLine result={state} />}
      {isRemoving && (
        <ConfirmDialog
          danger
          title={t("settings.ssh.removeTitle", { name })}
          confirmLabel={t("settings.ssh.removeConfirm")}
          body={
            <>
              <p>{t("settings.ssh.removeBody")}</p>
              {count > 0 && <p>{t("settings.ssh.removeFolders", { count })}</p>}
            </>
          }
          onConfirm={remove}
          onCancel={() => setIsRemoving(false)}
        />
      )}
    </Card>
  );
}
