import { useState } from "react";
import type { IpcResult } from "../../../bridge/ipc-result.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import { useSettings } from "../settings-context.ts";

export interface ConfirmedDraft<Value> {
  /** The draft, or the stored value while there is none. */
  readonly value: Value;
  readonly error: string | undefined;
  readonly isSaving: boolean;
  edit(change: Partial<Value>): void;
  revert(): void;
  save(): Promise<void>;
}

/** A draft of commands that is stored only when the person saves it; the main process may ask or refuse. */
export function useConfirmedDraft<Value extends object>(
  stored: Value,
  persist: (value: Value) => Promise<IpcResult<{ settings: PublicSettings }>>,
  savedToast: string,
): ConfirmedDraft<Value> {
  const { take, toast } = useSettings();
  const [draft, setDraft] = useState<Value>();
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const value = draft ?? stored;
  return {
    value,
    error,
    isSaving,
    edit(change) {
      setDraft((current) => ({ ...(current ?? stored), ...change }));
      setError(undefined);
    },
    revert() {
      setDraft(undefined);
      setError(undefined);
    },
    async save() {
      setIsSaving(true);
      setError(undefined);
      const result = await persist(value).finally(() => setIsSaving(false));
      if (!result.ok) return setError(result.error);
      take(result.settings);
      setDraft((current) => (current === value ? undefined : current));
      toast("ok", savedToast);
    },
  };
}
