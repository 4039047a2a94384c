/*
 * Runs whole agents with the built-in tools on real folders and processes, while a scripted
 * gateway plays the model. One test follows a repair from search to successful check; the other
 * stops an agent in the middle of a command.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isProcessAlive } from "../shared/node/is-process-alive.ts";
import { contentsOf, openGateway, openRuntime } from "./testing/open-runtime.ts";
import { folderWith } from "./testing/test-folder.ts";
import { createBuiltInTools } from "./tools/built-in-tools.ts";

const patch = `*** Begin Patch
*** Update File: sum.js
@@
-exports.sum = (a, b) => a - b;
+exports.sum = (a, b) => a + b;
*** End Patch`;

test("an agent finds a fault, mends it and checks its work", async () => {
  const cwd = await folderWith({
    "sum.js": "exports.sum = (a, b) => a - b;\n",
    "check.js": 'if (require("./sum.js").sum(1, 2) !== 3) throw new Error("wrong sum");\n',
  });
  // Each object is the model's answer to one request. The first check fails because 1 - 2 is -1,
  // not 3; after the patch the same check passes.
  const { gateway, connection } = await openGateway(
    {
      toolCalls: [
        { name: "search_codebase", input: { queries: ["sum"] } },
        { name: "read_files", input: { paths: ["sum.js"] } },
        { name: "run_commands", input: { commands: ["node check.js"] } },
      ],
    },
    { toolCalls: [{ name: "apply_patch", input: { input: patch } }] },
    { toolCalls: [{ name: "run_commands", input: { commands: ["node check.js && echo fine"] } }] },
    { text: "It adds now." },
  );
  const runtime = await openRuntime();
  const { turn } = await runtime.start({
    connection,
    tools: createBuiltInTools({ cwd }),
    prompt: "Mend sum.",
  });
  expect(await turn).toBe("done");
  expect(await readFile(join(cwd, "sum.js"), "utf8")).toBe("exports.sum = (a, b) => a + b;\n");
  // The nulls are the assistant's messages that hold only tool calls; each is followed by the
  // results of its calls, in call order. The failed command comes back as text for the model and
  // doesn't end the run.
  expect(contentsOf(gateway)).toEqual([
    "Mend sum.",
    null,
    expect.stringContaining("sum.js:1:exports"),
    expect.stringContaining("a - b"),
    expect.stringMatching(/^Error: .*wrong sum/s),
    null,
    expect.stringContaining("sum.js"),
    null,
    expect.stringContaining("fine"),
  ]);
});

test("a stopped agent leaves no process behind", async () => {
  const cwd = await folderWith({});
  // Leaves a background child, whose id goes into the file, and a shell that ignores TERM, so a
  // polite request alone doesn't end the command.
  const command = "sleep 60 & echo $! > pid; trap '' TERM; sleep 60";
  const { connection } = await openGateway({
    toolCalls: [{ name: "run_commands", input: { commands: [command] } }],
  });
  const runtime = await openRuntime();
  const session = await runtime.start({ connection, tools: createBuiltInTools({ cwd }), prompt: "Wait." });
  // Zero as long as the file is missing or still empty.
  const readPid = async () => Number(await readFile(join(cwd, "pid"), "utf8").catch(() => 0));
  // Stopping earlier could come before the child exists, and the test would prove nothing.
  await expect.poll(readPid).toBeGreaterThan(0);
  await runtime.abort(session.sessionId);
  // Checked once, without polling: the child must be gone by the time the abort resolves.
  expect(isProcessAlive(await readPid())).toBe(false);
});
