import { helperRules, helperSection, section } from "./rules.ts";

export const linuxComputerNotes = section("Linux", [
  "The modifier is ctrl, and the system key (Super) opens the launcher. Open apps with open_on_computer or the launcher. Prefer the shell (run_commands) for reading state and for file work. Authentication and polkit prompts are the person's: hand them over.",
]);

export const linuxHelperGuide = helperSection(
  "the desktop's accessibility service",
  Object.values(helperRules),
);
