/*
 * Lists the saved SSH connections and coordinates the form, the tests and the question about
 * unknown host keys. One form at most is open, for a new connection or an existing one. A
 * successful save closes it and starts a test at once; if that test finds an unknown host key, the
 * key joins a queue that the trust dialog works through.
 */
import { useState } from "react";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { CardList } from "../lists/card-list.tsx";
import { AddButton, EmptyState, Stack, Toolbar } from "../lists/list-page.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { SshCard } from "./ssh-card.tsx";
import { SshForm } from "./ssh-form.tsx";
import { TrustDialog } from "./trust-dialog.tsx";
import { useConnectionTests } from "./use-connection-tests.ts";

interface OpenForm {
  /** Changes with every opening, which discards the previous draft. */
  readonly key: number;
  /**
   * Undefined when the form is for a new connection.
   */
  readonly connection: SshConnection | undefined;
}

export function SshConnections() {
  const { t } = useLocale();
  const { toast } = useSettings();
  const connections = useSetting("sshConnections");
  const { states, unknownKeys, test, trust, dismiss } = useConnectionTests();
  const [form, setForm] = useState<OpenForm>();
  const openForm = (connection?: SshConnection) => setForm({ key: performance.now(), connection });
  // Only the head of the queue is asked about; trusting or dismissing it brings up the next.
  const [unknownKey] = unknownKeys;

  // `form` is the one that was open when this callback was created. If form A is still saving when
  // B is opened, `current` is B and `form` is A, so B stays open.
  const onSaved = (connection: SshConnection) => {
    // Another form may have been opened while this one was saving.
    setForm((current) => (current === form ? undefined : current));
    toast("ok", t("settings.ssh.savedToast", { name: connection.name }));
    // Not awaited: the outcome reaches the card through `states`, and a failed call is caught
    // inside `test`.
    void test(connection);
  };

  return (
    <Stack>
      <Toolbar intro={t("settings.ssh.intro")}>
        <AddButton onClick={() => openForm()}>{t("settings.ssh.add")}</AddButton>
      </Toolbar>
      {form && (
        <SshForm
          key={form.key}
          connection={form.connection}
          onSaved={onSaved}
          onClose={() => setForm(undefined)}
        />
      )}
      {connections.length === 0 && !form && <EmptyState>{t("settings.ssh.empty")}</EmptyState>}
      {connections.length > 0 && (
        <CardList>
          {connections.map((connection) => (
            <SshCard
              key={connection.id}
              connection={connection}
              state={states[connection.id]}
              onTest={() => test(connection)}
              onEdit={() => openForm(connection)}
            />
          ))}
        </CardList>
      )}
      {unknownKey && (
        <TrustDialog
          key={unknownKey.connection.id}
          {...unknownKey}
          onTrust={() => trust(unknownKey.connection)}
          onCancel={() => dismiss(unknownKey.connection)}
        />
      )}
    </Stack>
  );
}
