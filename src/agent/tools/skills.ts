/*
 * Gives the model one tool that lists the skills in its own description and loads the instructions
 * of one by name. The list is made once, when the tool is created, whereas the file of a skill is
 * read and parsed anew in each call. If the folder of the skill can be reached, the answer ends
 * with its path and a sorted, limited list of what lies in it, so that the model can open files
 * that the instructions mention.
 */
import { z } from "zod";
import { listBelow } from "../../shared/node/list-below.ts";
import type { AgentTool } from "../tool.ts";
import { shorten } from "./cut-text.ts";
import { defineTool } from "./define-tool.ts";
import { parseSkillFile, type Skill } from "./skill-file.ts";

/**
 * In characters, for each skill. All skills share one tool description, so a single long text must
 * not crowd out the rest.
 */
const maxDescription = 400;
const maxEntries = 50;

const input = z.object({ skill: z.string().describe("The name of the skill.") });

/** `isFolderInReach` is false while the agent works on another computer than the one that has the skills. */
export function skillsTool(skills: readonly Skill[], isFolderInReach: boolean): AgentTool {
  // A skill without a description is still listed by name, since the model can only ask for names
  // that it has seen.
  const list = skills.map(({ name, description }) =>
    description ? `- ${name}: ${shorten(description, maxDescription)}` : `- ${name}`,
  );
  return defineTool({
    name: "skills",
    description:
      "Loads a skill: instructions from the person for a kind of task. When one fits what you are asked to do, " +
      `load it before you start, and follow it. There are these skills:\n${list.join("\n")}`,
    input,
    executionMode: "parallel",
    async execute({ skill: name }) {
      // Spaces around the name and its case are ignored, so " Review" finds "review". If two names
      // differ only in case, the first in the list wins.
      const skill = skills.find((each) => each.name.toLowerCase() === name.trim().toLowerCase());
      if (!skill) {
        // The message lists the valid names, so that the model can correct itself with its next
        // call.
        throw new Error(`There is no skill "${name}", only ${skills.map((each) => each.name).join(", ")}.`);
      }
      // It may have been changed since the session began.
      const parsed = parseSkillFile((await skill.read()) ?? "", skill.name);
      // A file that is gone is read as the empty string, which the parser reports as "emptyFile".
      // So a missing file and a damaged one, such as one with an unclosed header, end in this same
      // error.
      if (parsed.problem) throw new Error(`The skill "${name}" can't be read any more.`);
      return (
        parsed.instructions + (isFolderInReach && skill.folder ? await describeFolder(skill.folder) : "")
      );
    },
  });
}

async function describeFolder(folder: string): Promise<string> {
  // A link could lead through the whole disk.
  const paths = await listBelow(folder);
  // Only the skill's own file at the top is left out, because its instructions are already in the
  // answer; a SKILL.md further down stays in the list. Sorting makes the order independent of how
  // the folder was walked.
  const others = paths.filter((path) => path !== "SKILL.md").sort();
  // With 51 other entries, 50 are named and an ellipsis stands for the last; with exactly 50 there
  // is no ellipsis.
  const shown = others.slice(0, maxEntries).join(", ") + (others.length > maxEntries ? ", …" : "");
  // If there is nothing but SKILL.md, `shown` is empty and the part with "with" disappears,
  // leaving just the path.
  return `\n\n[The folder of this skill is ${folder}${shown && `, with ${shown}`}.]`;
}
