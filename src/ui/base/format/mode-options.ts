import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import {
  ChatIcon,
  ChecklistIcon,
  CodeIcon,
  HandIcon,
  type Icon,
  PencilIcon,
  ShieldAlertIcon,
  ShieldCheckIcon,
} from "../controls/icons.tsx";

export interface ModeOption {
  readonly value: AgentMode;
  readonly icon: Icon;
  readonly isRecommended?: true;
  /** Drawn in the warning style wherever it is shown. */
  readonly isDangerous?: true;
}

/** What an agent may do on its own, in the order in which people choose. */
export const modeOptions: readonly ModeOption[] = [
  { value: "question", icon: ChatIcon },
  { value: "plan", icon: ChecklistIcon },
  { value: "ask", icon: HandIcon },
  { value: "edits", icon: PencilIcon },
  { value: "debug", icon: CodeIcon },
  { value: "auto", icon: ShieldCheckIcon, isRecommended: true },
  { value: "full", icon: ShieldAlertIcon, isDangerous: true },
];

/** The short text is for chips. */
export const modeText = (mode: AgentMode, part: "label" | "short" | "hint"): string =>
  translate(`panel.mode.${mode}.${part}`);
