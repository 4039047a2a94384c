import { Dropdown, type DropdownOption, type DropdownProps } from "../../base/controls/dropdown.tsx";
import { FieldGroup } from "./inline-form.tsx";

export interface ChoiceProps<Value extends string>
  extends Pick<DropdownProps, "label" | "icon" | "searchable" | "align" | "look"> {
  readonly value: Value;
  readonly options: readonly (DropdownOption & { readonly value: Value })[];
  onChange(value: Value): void;
}

/** A dropdown that looks like a form's control and keeps the type of its values. */
export function Choice<Value extends string>({ onChange, ...props }: ChoiceProps<Value>) {
  return <Dropdown look="field" direction="down" {...props} onChange={(value) => onChange(value as Value)} />;
}

/**
 * A `Choice` below its label. `heading` replaces the label's text where it says more than the control's name.
 */
export function ChoiceField<Value extends string>({
  heading,
  ...props
}: ChoiceProps<Value> & { readonly heading?: string }) {
  return (
    <FieldGroup label={heading ?? props.label}>
      <Choice {...props} />
    </FieldGroup>
  );
}
