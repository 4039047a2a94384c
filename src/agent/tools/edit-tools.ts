/*
 * Defines the two editing tools and leaves the edit itself to an executor that is passed in, so
 * local files and a remote server share the same descriptions and schemas. A call's input is
 * validated by defineTool before the executor sees it.
 */
import { z } from "zod";
import { patchText } from "../../shared/threads/patch-text.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool } from "../tool.ts";
import { defineTool } from "./define-tool.ts";
import { editorInput } from "./editor-executor.ts";
import type { ToolExecutors } from "./tool-executors.ts";

/**
 * An empty patch is refused here and never reaches the executor.
 */
const patchInput = z.object({ input: z.string().min(1).describe("The text of the patch.") });

/**
 * The folder only goes into the description; resolving relative paths is up to the executor.
 */
export function applyPatchTool(cwd: string, applyPatch: ToolExecutors["applyPatch"]): AgentTool {
  return defineTool({
    name: toolNames.applyPatch,
    description: `Changes files with one patch: all of it is carried out, or nothing. The usual way to edit files. Relative paths start at ${cwd}. A patch looks like this:

*** Begin Patch
*** Update File: src/greet.py
@@ def greet(name):
     if not name:
-        return "Hi"
+        return "Hello"
     return name
*** Add File: notes/todo.md
+# To do
*** Delete File: old.txt
*** End Patch

Each change of a file starts with a line "@@". Repeat the lines there as they stand in the file: a blank before lines that stay, "-" before lines that go, "+" before new lines. Two or three lines that stay, above and below, show the place. If they occur more than once, write after "@@ " a line that stands above the right place, such as the first line of its function. "*** Move to: new/path.py" directly below "*** Update File: " moves the file.`,
    input: patchInput,
    // Runs on the raw input, before validation. A patch sent as a bare string would otherwise be
    // treated as an empty object and refused.
    normalize: (given) => ({ input: patchText(given) }),
    // The signal is handed over separately as well, because an executor may ignore the context and
    // read just these options, as the local ones do.
    execute: (input, context) => applyPatch(input, context, { abortSignal: context.signal }),
  });
}

export function editorTool(cwd: string, editor: ToolExecutors["editor"]): AgentTool {
  return defineTool({
    name: "editor",
    description:
      `Changes one file: replaces a text that occurs once in it, inserts lines, or writes a whole file, new or ` +
      `with overwrite set. Relative paths start at ${cwd}. For several changes or files, use apply_patch.`,
    input: editorInput,
    execute: (input, context) => editor(input, context, { abortSignal: context.signal }),
  });
}
