import { expect, test } from "vitest";
import type { PermissionKind } from "../../../shared/system/permissions.ts";
import type { HelperLink } from "../helper-link.ts";
import { createMacSystem } from "../systems/macos/macos.ts";
import { createMacPrivacy } from "../systems/macos/privacy.ts";
import { processRunner } from "../systems/run-process.ts";
import { type StandInState, standInPrograms } from "../testing/stand-in-programs.ts";
import { type PermissionParts, Permissions } from "./permissions.ts";

/**
 * Extra parts come last, so a test can add a helper or a folder reader. Without them there is no
 * helper.
 */
async function onMac(state: StandInState, parts: Partial<PermissionParts> = {}) {
  const { env, takeLog } = await standInPrograms(state);
  const run = processRunner(env);
  const privacy = createMacPrivacy(run);
  const system = createMacSystem({ run, privacy, screensDir: async () => "", trash: async () => {} });
  return {
    takeLog,
    permissions: new Permissions({ system, privacy, helper: undefined, home: "/home", ...parts }),
  };
}

const screenPane = "open x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture";

// The settings pane opens only when asking for the screen has not already led to access, which is
// why the last two rows differ.
test.each<[PermissionKind, StandInState, string[]]>([
  ["microphone", {}, ["asked for the microphone"]],
  ["accessibility", {}, ["asked for accessibility"]],
  ["screen", {}, ["asked for the screen", screenPane]],
  ["screen", { hasScreenAccess: true }, ["asked for the screen"]],
])("asking for %s with %j", async (kind, state, expected) => {
  const { permissions, takeLog } = await onMac(state);
  expect((await permissions.request(kind)).screen).toBe(state.hasScreenAccess ? "granted" : "unknown");
  expect(await takeLog()).toEqual(expected);
});

test.each([
  [undefined, "granted"],
  ["EPERM", "denied"],
  ["ENOENT", "unknown"],
])(
  "files are unknown until asked for; when the desktop folder gives %s they are %s",
  async (code, expected) => {
    const listFolder = async (path: string) => {
      // Only the desktop folder fails, so the result shows how a single failure outweighs two
      // folders that could be read. The code travels on the error, as it does with Node's own.
      if (code && path.endsWith("Desktop")) throw Object.assign(new Error(code), { code });
    };
    const { permissions } = await onMac({}, { listFolder });
    expect((await permissions.status()).files).toBe("unknown");
    expect((await permissions.request("files")).files).toBe(expected);
  },
);

test("the helper's permissions count while it answers", async () => {
  const calls: unknown[] = [];
  // Differs from what macOS says of the app itself, which is trusted for accessibility. The
  // expected "unknown" therefore proves that the helper's answer was used.
  let status: unknown = { accessibility: false, screenRecording: true };
  const helper: HelperLink = {
    isAvailable: async () => true,
    async call(method, params) {
      // Status calls are left out, since each request ends with one.
      if (method !== "status") calls.push([method, params]);
      return status;
    },
  };
  const { permissions, takeLog } = await onMac({ isTrusted: true }, { helper });
  expect(await permissions.request("screen")).toMatchObject({
    helper: true,
    accessibility: "unknown",
    screen: "granted",
  });
  expect([calls, await takeLog()]).toEqual([
    [["request_permissions", { accessibility: false, screen: true }]],
    [screenPane],
  ]);
  // A helper that is available but gives no usable reply counts as none, so the app's own
  // permissions show again.
  status = undefined;
  expect(await permissions.computerStatus()).toEqual({ accessibility: true, screen: "not-determined" });
});
