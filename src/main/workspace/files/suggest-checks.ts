import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import { readOwnText } from "./read-own-text.ts";

const eslintFile = /^(?:eslint\.config\.(?:[cm]?js|ts)|\.eslintrc(?:\.(?:c?js|json|ya?ml))?)$/;

/** Commands that check the work on a project, judging by the tools that it is set up for. */
export async function suggestChecks(project: string): Promise<readonly string[]> {
  const names = await readdir(project).catch((): readonly string[] => []);
  const hasEslint = names.some((name) => eslintFile.test(name)) || (await declaresEslint(project));
  return [
    ...(names.includes("tsconfig.json") ? [await typeCheckOf(project)] : []),
    ...(hasEslint ? ["npx eslint --quiet ."] : []),
  ];
}

async function typeCheckOf(project: string): Promise<string> {
  // It may hold comments, so it can't be parsed as JSON.
  const config = (await readOwnText(join(project, "tsconfig.json"))) ?? "";
  const hasOwnFiles = /"include"\s*:|"files"\s*:\s*\[\s*"/.test(config);
  const onlyRefers = /"references"\s*:\s*\[\s*\{/.test(config) && !hasOwnFiles;
  // Without "-b", the projects that it refers to are not checked, and the command succeeds.
  return onlyRefers ? "npx tsc -b --noEmit" : "npx tsc --noEmit";
}

async function declaresEslint(project: string): Promise<boolean> {
  const text = await readOwnText(join(project, "package.json"));
  try {
    const description: unknown = JSON.parse(text ?? "null");
    if (!isRecord(description)) return false;
    const { eslintConfig, dependencies, devDependencies } = description;
    const lists = [dependencies, devDependencies];
    return Boolean(eslintConfig) || lists.some((list) => isRecord(list) && "eslint" in list);
  } catch {
    return false;
  }
}
