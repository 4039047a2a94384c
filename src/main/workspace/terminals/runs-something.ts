import { readProcess } from "./processes.ts";

/**
 * Whether a program other than the shell is in the terminal's foreground, and would receive what is typed.
 */
export async function runsSomething(
  terminal: { readonly pid: number; readonly process: string },
  shell: string,
): Promise<boolean> {
  return processNameDiffers(terminal.process, shell) || (await hasOtherForeground(terminal.pid));
}

export function processNameDiffers(current: string, shell: string): boolean {
  const [name, shellName] = [current, shell].map(programName);
  return name !== "" && shellName !== "" && name !== shellName;
}

/** Login shells have a "-" before their name. */
const programName = (process: string): string => process.trim().replace(/^-/, "").split("/").at(-1) ?? "";

/** A script that the shell's own program carries out has the same name, but is a process group of its own. */
async function hasOtherForeground(shellId: number): Promise<boolean> {
  const shell = await readProcess(shellId);
  return shell !== undefined && shell.foregroundGroup !== -1 && shell.foregroundGroup !== shell.group;
}
