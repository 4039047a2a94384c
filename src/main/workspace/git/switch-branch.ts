import { isValidBranchName } from "../../../shared/projects/branch-name.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { runGitChecked } from "./run-git.ts";

export async function switchBranch(folder: string, name: string, isNew: boolean): Promise<void> {
  if (!isValidBranchName(name)) throw new Error(translate("core.git.errors.invalidBranchName"));
  // It would otherwise list the changes that stay, and look into submodules that only now exist.
  await runGitChecked(folder, ["switch", "--quiet", ...(isNew ? ["--create"] : []), name.trim()]);
}
