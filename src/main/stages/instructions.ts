import { translate } from "../../shared/texts/translate.ts";
import { InstructionLibrary } from "../engine/instructions/instruction-library.ts";
import { createInstructions } from "../engine/instructions/instructions.ts";
import type { Core } from "./core.ts";

const maxNamedRules = 10;

/** Skills and rules: the library for the settings pages, the instructions for the engine. */
export function startInstructions({ settings, desktop, confirm }: Core) {
  const library = new InstructionLibrary(settings, desktop.facts.folders.home);
  const instructions = createInstructions({
    settings,
    library,
    async confirmRepoRules(project, names) {
      const rules = names.slice(0, maxNamedRules).join(", ");
      const answer = await confirm({
        message: translate("core.fixes.repoRules.title"),
        detail: translate("core.fixes.repoRules.detail", { project, rules }),
        button: translate("core.fixes.repoRules.allow"),
        cancelButton: translate("core.fixes.repoRules.deny"),
      });
      return answer === "yes";
    },
  });
  return { library, instructions };
}
