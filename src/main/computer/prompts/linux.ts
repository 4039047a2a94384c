/*
 * Holds the Linux notes and the guide for working through the helper there.
 */
import { helperRules, helperSection, section } from "./rules.ts";

export const linuxComputerNotes = section("Linux", [
  "The modifier is ctrl, and the system key (Super) opens the launcher. Open apps with open_on_computer or the launcher. Prefer the shell (run_commands) for reading state and for file work. Authentication and polkit prompts are the person's: hand them over.",
]);

/**
 * Object.values takes each shared rule in the order of its declaration, so a rule added to
 * helperRules appears here by itself.
 */
export const linuxHelperGuide = helperSection("the desktop's accessibility service", [
  ...Object.values(helperRules),
  "A browser or another Chromium app that was already running before you first used these tools shows no elements, only its window. Work in it with the keyboard and by its screenshot, or ask the person to restart it.",
]);
