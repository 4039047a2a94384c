/*
 * Offers two buttons that each look up one instruction file of the project and store its text as a
 * new project rule in "always" mode. The result of the lookup decides between a warning toast and
 * the creation. After a creation the caller's refresh is awaited first, and the toast comes last.
 */
import { type InstructionFileName, maxProjectInstructions } from "../../../shared/projects/project.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";

export interface ImportButtonsProps {
  readonly projectPath: string;
  onImported(): Promise<void>;
}

/** Each copies an instruction file of the project into a new rule. */
export function ImportButtons({ projectPath, onImported }: ImportButtonsProps) {
  const { t } = useLocale();
  const { toast } = useSettings();

  const importFile = async (fileName: InstructionFileName) => {
    const { orvane } = window;
    const found = await orvane.detectProjectInstructions(projectPath, fileName);
    if (!found) {
      // The second lookup, without a file name, tells whether the project has some other
      // instruction file, so that the message can either name the missing file or say that there
      // is none.
      const hasOther = (await orvane.detectProjectInstructions(projectPath)) !== null;
      const missing = hasOther
        ? t("settings.fixes.rules.fileMissing", { file: fileName })
        : t("settings.rules.noAgentsToast");
      return toast("warn", missing);
    }
    const file = found.sourceFile;
    // The rule takes its name from the file without the extension, in lower case: "AGENTS.md"
    // becomes "agents".
    const answer = await window.orvane.rulesCreate({
      scope: "project",
      projectPath,
      name: file.replace(/\.md$/i, "").toLowerCase(),
      description: t("settings.rules.importedDescription", { file }),
      mode: "always",
      body: found.content,
    });
    // Throwing here skips both the refresh and the success toast.
    if (!answer.ok) throw new Error(answer.error);
    await onImported();
    const imported = t("settings.rules.importedToast", { file });
    if (!found.truncated) return toast("ok", imported);
    // The window shows one toast at a time.
    const lengths = { total: String(found.totalChars), limit: String(maxProjectInstructions) };
    toast("warn", `${imported} ${t("settings.fixes.rules.importTruncated", { file, ...lengths })}`);
  };

  return (
    <>
      <ActionButton action={() => importFile("AGENTS.md")}>
        {t("settings.rules.importAgentsBtn")}
      </ActionButton>
      <ActionButton action={() => importFile("CLAUDE.md")}>
        {t("settings.fixes.rules.importClaudeBtn")}
      </ActionButton>
    </>
  );
}
