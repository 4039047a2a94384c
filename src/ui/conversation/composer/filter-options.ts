import type { DropdownOption } from "../../base/controls/dropdown.tsx";

/** The options whose texts hold what was typed, in their order. */
export function filterOptions(options: readonly DropdownOption[], query: string): readonly DropdownOption[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return options;
  return options.filter(({ label, hint, value }) =>
    `${label} ${hint ?? ""} ${value}`.toLowerCase().includes(wanted),
  );
}
