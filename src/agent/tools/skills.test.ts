/*
 * Checks two sides of skills: what the tool answers when the model calls it, and how the header of
 * a skill file is read. The first test builds a real folder, creates the tool and only then
 * changes the file, so it can tell reading at call time from reading at creation. The second feeds
 * headers straight to the parser, with no tool or disk involved.
 */
import { appendFile, readFile, symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import { parseSkillFile } from "./skill-file.ts";
import { skillsTool } from "./skills.ts";

test("a skill answers its instructions as they are now, and where its files lie", async () => {
  const folder = await folderWith({
    "review/SKILL.md": "---\ndescription: Looks at changes\n---\nFirst step",
    "review/scripts/run.sh": "",
  });
  // Both links point back to the folder that holds them, so following them would give one/one/one
  // and so on. The answer below must name them once, as plain entries.
  for (const name of ["one", "two"]) await symlink(".", join(folder, "review", name));
  const skills = [
    {
      name: "review",
      description: "Looks at changes",
      read: () => readFile(join(folder, "review/SKILL.md"), "utf8"),
      folder: join(folder, "review"),
    },
  ];
  // The long skill is here for its description alone: 1,000 characters must come out as 400 and an
  // ellipsis. It is never loaded, so its read may give undefined.
  const long = { name: "long", description: "x".repeat(1_000), read: async () => undefined };
  const tool = skillsTool([...skills, long], true);
  expect(tool.description).toMatch(/\n- review: Looks at changes\n- long: x{400}…$/);
  // The tool exists already at this point. "Second step" can appear in the answer only if the file
  // is read during the call.
  await appendFile(join(folder, "review/SKILL.md"), "\nSecond step");
  // The capital in "Review" also shows that case doesn't matter in the name of a skill.
  expect(await tool.execute({ skill: "Review" }, toolContext())).toBe(
    `First step\nSecond step\n\n[The folder of this skill is ${folder}/review, with one, scripts, scripts/run.sh, two.]`,
  );
  // With the folder out of reach, the answer has to stop after the instructions, hence the match
  // at the very end.
  expect(await skillsTool(skills, false).execute({ skill: "review" }, toolContext())).toMatch(/step$/);
  await expect(tool.execute({ skill: "other" }, toolContext())).rejects.toThrow("only review, long");
});

// A folded text becomes one line, even across an empty line, and a colon in an indented line
// starts no new field. Windows line ends and a nested block after the text must not leak into it.
// A quoted ">" is plain text, not the sign for a folded block.
test.each([
  ["description: >\n  Looks at\n\n  changes: all\nname: review", "Looks at changes: all"],
  ["description: |-\r\n  Looks at changes\r\nmetadata:\r\n  version: 2", "Looks at changes"],
  ["description: '>'\n  stray", ">"],
])("the description in %j is %j", (header, description) => {
  expect(parseSkillFile(`---\n${header}\n---\nStep`, "review")).toMatchObject({
    name: "review",
    description,
  });
});
