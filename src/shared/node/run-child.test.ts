import { expect, test } from "vitest";
import { isProcessAlive } from "./is-process-alive.ts";
import { runChild } from "./run-child.ts";

test("output, exit code and input pass through unchanged", async () => {
  const result = await runChild("sh", ["-c", "cat; echo oops >&2; exit 3"], { input: "ğ\n" });
  expect(result.code).toBe(3);
  expect(result.stdout.toString()).toBe("ğ\n");
  expect(result.stderr.toString()).toBe("oops\n");
  expect(result.ended).toBe("exit");
});

test("a time-out ends the child with its own children", async () => {
  const result = await runChild("sh", ["-c", "sleep 60 & echo $!; wait"], { timeoutMs: 2_000 });
  expect(result.ended).toBe("timeout");
  const grandchild = Number(result.stdout.toString());
  await expect.poll(() => isProcessAlive(grandchild)).toBe(false);
});

test("a flood of output is cut at the limit and says so", async () => {
  const result = await runChild("yes", [], { maxBytes: 1000 });
  expect(result.ended).toBe("limit");
  expect(result.stdout.length).toBe(1000);
});

test("a server left in the background does not hold the call open", async () => {
  const result = await runChild("sh", ["-c", "sleep 100 & echo $!"]);
  const server = Number(result.stdout.toString());
  expect(isProcessAlive(server)).toBe(true);
  process.kill(server);
});

test("a program that does not exist rejects, one that was aborted before does not run on", async () => {
  await expect(runChild("no-such-program", [])).rejects.toMatchObject({ code: "ENOENT" });
  expect((await runChild("sleep", ["60"], { signal: AbortSignal.abort() })).ended).toBe("aborted");
});

test("output that arrived while we were busy is not lost", async () => {
  const run = async (number: number) => {
    const { code, stdout } = await runChild("sh", ["-c", `sleep 0.${100 + number * 10}; echo ${number}`]);
    const end = performance.now() + 80;
    while (performance.now() < end);
    return `${code} ${stdout}`;
  };
  const numbers = Array.from({ length: 20 }, (_, index) => index);
  expect(await Promise.all(numbers.map(run))).toEqual(numbers.map((number) => `0 ${number}\n`));
});
