/*
 * Checks, with a disk that records each question, that placeOf on Windows keeps questions about
 * other network shares from reaching it.
 */
import { expect, test } from "vitest";
import type { Disk } from "./paths/disk.ts";
import { placeOf } from "./place.ts";

test("on Windows the guard judges a path to another computer without contacting it", () => {
  const asked: string[] = [];
  const ask =
    <Answer>(answer: Answer) =>
    (path: string) => {
      asked.push(path);
      return answer;
    };
  const disk: Disk = {
    realPath: ask("C:\\Code"),
    entry: ask(undefined),
    names: ask([]),
    links: ask([]),
    text: ask(""),
    hasRiskyGitConfig: ask(false),
  };
  const place = placeOf("\\\\nas\\code\\app", disk, { platform: "win32", home: "C:\\Users\\Ada" });
  const questions = Object.values(place.disk) as ((path: string) => unknown)[];
  for (const question of questions) question("//evil.example/what-was-read/a.png");
  expect(asked).toEqual([]);
  for (const question of questions) question("//nas/code/notes.txt");
  // The working folder's own share still gets through, once for each question, so a wrapper that
  // held back everything would fail here.
  expect(asked).toHaveLength(questions.length);
});
