import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import { findSkills } from "./find-skills.ts";
import { skillsTool } from "./skills.ts";

test("allowed skills are found, and the later folder's counts", async () => {
  const global = await folderWith({
    "review/SKILL.md": "---\nname: Review\ndescription: old\n---\nOld",
    "commit.md": "Write short subjects.",
    "secret.md": "Not allowed.",
    "notes.txt": "no skill",
    "empty/SKILL.md": "---\nname: empty\n---\n",
    "open.md": "---\nname: open",
    ".hidden/SKILL.md": "x",
  });
  const project = await folderWith({
    "any/SKILL.md": "\ufeff---\r\nname: 'review'\r\ndescription: \"Looks at: changes\"\r\n---\r\nNew\r\n",
  });
  const names = ["Review", "commit", "empty", "open", "notes", ".hidden", "missing"];
  const skills = await findSkills([global, project, join(project, "missing")], names);
  expect(skills).toEqual([
    { name: "commit", description: "", filePath: join(global, "commit.md") },
    {
      name: "review",
      description: "Looks at: changes",
      filePath: join(project, "any/SKILL.md"),
      folder: join(project, "any"),
    },
  ]);
});

test("a skill answers its instructions as they are now, and where its files lie", async () => {
  const folder = await folderWith({
    "review/SKILL.md": "---\ndescription: Looks at changes\n---\nFirst step",
    "review/scripts/run.sh": "",
  });
  const skills = await findSkills([folder], ["review"]);
  const tool = skillsTool(skills, true);
  expect(tool.description).toContain("\n- review: Looks at changes");
  await appendFile(join(folder, "review/SKILL.md"), "\nSecond step");
  expect(await tool.execute({ skill: "Review" }, toolContext())).toBe(
    `First step\nSecond step\n\n[The folder of this skill is ${folder}/review, with scripts, scripts/run.sh.]`,
  );
  expect(await skillsTool(skills, false).execute({ skill: "review" }, toolContext())).toMatch(/step$/);
  await expect(tool.execute({ skill: "other" }, toolContext())).rejects.toThrow("only review");
});
