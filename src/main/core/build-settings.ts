import { readFileSync } from "node:fs";
import { join } from "node:path";
import { version } from "../../../package.json";
import type { Platform } from "../../shared/system/platform.ts";

/* What is fixed when the application is built and packaged. No environment variable changes it. */

/** `npm run package` writes these into the "package.json" beside the packaged code. */
export interface PackageSettings {
  readonly version: string;
  readonly gatewayUrl?: string;
  /** The Ed25519 key that updates must be signed with, as PEM. Without it nothing is installed. */
  readonly updatePublicKey?: string;
  /** A store keeps this copy up to date. */
  readonly isStoreBuild?: boolean;
  /** Follows the update rules of another system, so that a test can install an update on Linux. */
  readonly updaterPlatform?: Platform;
}

export const applicationName = "Tavrino";
export const isPackaged: boolean = import.meta.env.PACKAGED;

export const packageSettings: PackageSettings = isPackaged
  ? JSON.parse(readFileSync(join(import.meta.dirname, "../package.json"), "utf8"))
  : { version };

export const applicationVersion = packageSettings.version;

/** Where people without settings connect to. */
export const defaultGatewayUrl = packageSettings.gatewayUrl ?? "https://gateway.tavrino.example";
