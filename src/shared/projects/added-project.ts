import type { PublicSettings } from "../settings/public-settings.ts";
import type { InstructionFileInfo } from "./project.ts";

export interface AddedProject {
  readonly settings: PublicSettings;
  /** The folder was listed already, under this path. */
  readonly existing?: string;
  /** An instruction file that the new project brings along. */
  readonly suggestedInstructions?: InstructionFileInfo;
}
