import { Dropdown, type DropdownProps } from "../../base/controls/dropdown.tsx";

/** A list of choices at the end of a row. */
export const RowDropdown = (props: Omit<DropdownProps, "look" | "direction" | "align">) => (
  <Dropdown {...props} look="field" direction="down" align="right" />
);
