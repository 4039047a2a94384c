import { type ChangeEvent, useState } from "react";
import { errorMessage } from "../../../shared/errors.ts";

type TextKey<Fields> = { [Key in keyof Fields]-?: string extends Fields[Key] ? Key : never }[keyof Fields];

/** The state of an `InlineForm`: what is typed, and how saving it goes. */
export function useForm<Fields extends object>(initial: Fields) {
  const [fields, setFields] = useState(initial);
  const [error, setError] = useState("");
  const [isSaving, setIsSaving] = useState(false);
  const change = (patch: Partial<Fields>) => setFields((current) => ({ ...current, ...patch }));
  return {
    fields,
    change,
    status: { error, isSaving },
    clearError: () => setError(""),
    /** The props that connect a text field. */
    bind: (key: TextKey<Fields>) => ({
      value: String(fields[key]),
      onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
        change({ [key]: event.currentTarget.value } as Partial<Fields>),
    }),
    /** What `save` throws is shown in the form, which keeps its values. */
    async submit(save: () => Promise<void>): Promise<void> {
      setError("");
      setIsSaving(true);
      try {
        await save();
      } catch (failure) {
        setError(errorMessage(failure));
      } finally {
        setIsSaving(false);
      }
    },
  };
}

export type Form<Fields extends object> = ReturnType<typeof useForm<Fields>>;

/** Which item a page's form is open for. Every opening has a new `key`, which discards the previous draft. */
export function useOpenForm<Item>() {
  const [form, setForm] = useState<{ readonly key: number; readonly item: Item }>();
  return {
    form,
    open: (item: Item) => setForm({ key: performance.now(), item }),
    // Another form may have been opened while this one was saving.
    close: () => setForm((current) => (current === form ? undefined : current)),
  };
}
