/*
 * Checks as a table which offer a release manifest leads to for an installation running 1.4.0 on
 * macOS. Each row gives the manifest, the changes to the usual question and the fields in which
 * the offer differs from a plain one. A separate test pins the rollout hash.
 */
import { expect, test } from "vitest";
import { chooseUpdate, rolloutBucket, type UpdateQuestion } from "./choose-update.ts";

const question: UpdateQuestion = {
  runningVersion: "1.4.0",
  platform: "darwin",
  gatewayUrl: "https://gateway.example/",
};
/**
 * The beta has a rollout of 0 percent, yet bucket 99 is expected to get it, which shows that the
 * rollout does not hold back a wanted beta.
 */
const withBeta = (version: string) => ({ version: "1.5.0", beta: { version, rolloutPercent: 0 } });

// The rollout rows sit on the boundary: at 30 percent bucket 29 is in and bucket 30 is out. In the
// rollback rows the running 1.4.0 is itself withdrawn, so an older version or a rollout of 0 is no
// obstacle.
test.each<[string, Record<string, unknown>, Partial<UpdateQuestion>, object | null]>([
  ["a newer version", { version: " v1.10" }, {}, { version: "1.10" }],
  [
    "the release of a running pre-release",
    { version: "1.4.0" },
    { runningVersion: "1.4.0-rc.1" },
    { version: "1.4.0" },
  ],
  ["another build of the same version", { version: "1.4.0+7" }, {}, null],
  ["no version", { version: "../2.0.0" }, {}, null],
  ["inside the rollout", { version: "1.5.0", rolloutPercent: 30 }, { bucket: 29 }, { version: "1.5.0" }],
  ["outside the rollout", { version: "1.5.0", rolloutPercent: 30 }, { bucket: 30 }, null],
  [
    "a rollback",
    { version: "1.3.9", withdrawnVersions: ["v1.4.0"], rolloutPercent: 0 },
    { bucket: 5 },
    { version: "1.3.9", rollback: true },
  ],
  ["a withdrawn release", { version: "1.5.0", withdrawnVersions: ["1.4.0", "1.5.0"] }, {}, null],
  [
    "a wanted beta",
    withBeta("1.6.0-beta.1"),
    { beta: true, bucket: 99 },
    { version: "1.6.0-beta.1", beta: true },
  ],
  ["an unwanted beta", withBeta("1.6.0-beta.1"), {}, { version: "1.5.0" }],
  ["an outdated beta", withBeta("1.5.0-beta.1"), { beta: true }, { version: "1.5.0" }],
  [
    "a beta as a rollback",
    { ...withBeta("1.6.0-beta.1"), withdrawnVersions: ["1.4.0"] },
    { beta: true },
    { version: "1.5.0", rollback: true },
  ],
  [
    "addresses without https",
    { version: "2", macUrl: "http://a.example", notesUrl: "javascript:a", feedUrl: "http://a.example" },
    {},
    { version: "2" },
  ],
  [
    "the system's installer",
    { version: "2", macUrl: "https://a.example/m", windowsUrl: "https://a.example/w" },
    { platform: "win32" },
    { version: "2", downloadUrl: "https://a.example/w" },
  ],
])("%s", (_, manifest, change, offer) => {
  // With no usable installer address the download falls back to the gateway's setup page. A null
  // offer stays null instead of being merged.
  const usual = { downloadUrl: "https://gateway.example/setup", notesUrl: null, feedUrl: null };
  expect(chooseUpdate(manifest, { ...question, ...change })).toEqual(offer && { ...usual, ...offer });
});

test("an installation keeps its place in a version's rollout", () => {
  // The literal guards the hash input and its reading: any change there would reshuffle
  // installations in the middle of a rollout. With bucket 81 this one joins once the rollout
  // reaches 82 percent.
  expect(rolloutBucket("seed", "1.5.0")).toBe(81);
});
