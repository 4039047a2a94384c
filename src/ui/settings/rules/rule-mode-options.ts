/*
 * Pairs each rule mode with its label and hint for the choice controls.
 */
import { ruleModeHint, ruleModeLabel } from "../../../shared/settings/rule-mode-label.ts";
import { ruleModeList } from "../../../shared/settings/rules.ts";

/**
 * A function rather than a constant, so that the texts are looked up when a component renders and
 * not once when the module loads.
 */
export const ruleModeOptions = () =>
  ruleModeList.map((value) => ({ value, label: ruleModeLabel(value), hint: ruleModeHint(value) }));
