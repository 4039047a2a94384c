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
    ...(names.includes("tsconfig.json") ? ["npx tsc --noEmit"] : []),
    ...(hasEslint ? ["npx eslint --quiet ."] : []),
  ];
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
