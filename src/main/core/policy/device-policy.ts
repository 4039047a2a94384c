import { win32 } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { readJson } from "../../../shared/node/read-json.ts";
import { type PolicyDocument, validatePolicyDocument } from "../../../shared/settings/policy-document.ts";
import type { Platform } from "../../../shared/system/platform.ts";

/** What an administrator has installed on this computer. */
export interface DevicePolicy {
  /** Null without a file. */
  readonly document: PolicyDocument | null;
  /** How many things in the file are wrong. */
  readonly issueCount: number;
}

const fileName = "managed-policy.json";

/** Where the file lies, and where the application's earlier name had it. The first one that exists counts. */
export function devicePolicyPaths(platform: Platform, env: NodeJS.ProcessEnv): readonly string[] {
  switch (platform) {
    case "darwin":
      return ["Tavrino", "OrvaneAI"].map((name) => `/Library/Application Support/${name}/${fileName}`);
    case "win32":
      return ["Tavrino", "OrvaneAI"].map((name) =>
        win32.join(env.ProgramData || "C:\\ProgramData", name, fileName),
      );
    case "linux":
      return ["tavrino", "orvaneai"].map((name) => `/etc/${name}/${fileName}`);
    default:
      return [];
  }
}

/** The kill switch message that stands for an unreadable policy file. */
export const unreadableDevicePolicy = "device-policy-unreadable";

/** Fields that are right apply even if others are wrong. With a file that can't be read no new work starts. */
export async function readDevicePolicy(paths: readonly string[]): Promise<DevicePolicy> {
  for (const path of paths) {
    try {
      const { doc, issues } = validatePolicyDocument(await readJson(path));
      return { document: doc, issueCount: issues.length };
    } catch (error) {
      const code = errorCode(error);
      if (code === "ENOENT" || code === "ENOTDIR") continue;
      return { document: { killSwitch: { enabled: true, message: unreadableDevicePolicy } }, issueCount: 1 };
    }
  }
  return { document: null, issueCount: 0 };
}
