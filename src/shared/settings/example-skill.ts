import { currentLocale, translate } from "../texts/translate.ts";

export const exampleSkillName = (): string =>
  currentLocale() === "tr" ? "kod-inceleme-kontrolu" : "code-review-checklist";

/** A complete "SKILL.md" in the current language. */
export const exampleSkillText = (): string =>
  [
    "---",
    `name: ${exampleSkillName()}`,
    `description: ${translate("core.skills.example.description")}`,
    "---",
    "",
    `# ${translate("core.skills.example.heading")}`,
    "",
    translate("core.skills.example.intro"),
    "",
    `1. ${translate("core.skills.example.step1")}`,
    `2. ${translate("core.skills.example.step2")}`,
    `3. ${translate("core.skills.example.step3")}`,
    "",
  ].join("\n");
