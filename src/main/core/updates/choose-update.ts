/*
 * Decides from a release manifest whether an installation is offered a version, and which one.
 * Manifest values count as unknown: versions are normalized and matched against a pattern, and
 * addresses other than https are dropped. A wanted beta is evaluated first with the same rules as
 * a stable release, and the stable release is the fallback. All of it is computed from the
 * arguments, without shared state.
 */
import { createHash } from "node:crypto";
import { compareVersions } from "../../../shared/compare-versions.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import type { UpdateOffer } from "../../../shared/system/updates.ts";
import type { ReleaseManifest } from "../gateway/fetch-desktop-release.ts";

export interface UpdateQuestion {
  readonly runningVersion: string;
  readonly platform: Platform;
  readonly gatewayUrl: string;
  /** This installation's place in a staged rollout. A check that the person asked for has none. */
  readonly bucket?: number;
  readonly beta?: boolean;
}

/**
 * One to four numeric parts may be followed by one suffix, so "2", "1.10" and "1.4.0+7" pass while
 * "../2.0.0" and the empty string fail.
 */
export const isVersion = (text: string): boolean => /^\d+(\.\d+){0,3}([-+][A-Za-z\d.-]+)?$/.test(text);

/** The beta, if it is wanted and newer than the stable release; otherwise the stable release's offer. */
export function chooseUpdate(manifest: ReleaseManifest, question: UpdateQuestion): UpdateOffer | null {
  if (question.beta && isRecord(manifest.beta)) {
    const { withdrawnVersions } = manifest;
    // The withdrawn list of the whole manifest replaces any list inside the beta entry. Clearing
    // the bucket lifts the rollout limit for the beta.
    const offer = evaluateRelease(
      { ...manifest.beta, withdrawnVersions },
      { ...question, bucket: undefined },
    );
    const stable = normalizeVersion(manifest.version);
    // A withdrawn running version should lead to the stable release, so a beta that would serve as
    // a rollback is passed over. If the stable version is unreadable there is nothing to compare
    // with, and the beta stands.
    if (offer && !offer.rollback && (!isVersion(stable) || compareVersions(offer.version, stable) > 0)) {
      return { ...offer, beta: true };
    }
  }
  return evaluateRelease(manifest, question);
}

function evaluateRelease(manifest: ReleaseManifest, question: UpdateQuestion): UpdateOffer | null {
  const { runningVersion, platform, gatewayUrl, bucket } = question;
  const version = normalizeVersion(manifest.version);
  const withdrawn = withdrawnVersionSet(manifest);
  if (!isVersion(version) || !isVersion(runningVersion) || withdrawn.has(version)) return null;
  // A rollback needs neither a higher version nor a place in the rollout. With 1.4.0 running and
  // withdrawn, a manifest version of 1.3.9 is offered even at 0 percent.
  const isRollback = withdrawn.has(runningVersion);
  const isDue = compareVersions(version, runningVersion) > 0 && isInRollout(manifest.rolloutPercent, bucket);
  if (!isRollback && !isDue) return null;
  // Other platforms have no entry here, so their download address becomes the gateway's setup
  // page.
  const installerUrls: Partial<Record<Platform, unknown>> = {
    darwin: manifest.macUrl,
    win32: manifest.windowsUrl,
  };
  return {
    version,
    downloadUrl: httpsUrl(installerUrls[platform]) ?? `${gatewayUrl.replace(/\/+$/, "")}/setup`,
    notesUrl: httpsUrl(manifest.notesUrl),
    feedUrl: httpsUrl(manifest.feedUrl),
    ...(isRollback && { rollback: true }),
  };
}

/**
 * Entries are normalized like the version itself, so "v1.4.0" matches a running "1.4.0". Anything
 * but an array counts as nothing withdrawn.
 */
export function withdrawnVersionSet({ withdrawnVersions }: ReleaseManifest): ReadonlySet<string> {
  return new Set(
    Array.isArray(withdrawnVersions) ? withdrawnVersions.map(normalizeVersion).filter(isVersion) : [],
  );
}

/** From 0 to 99. It differs by version, so that not always the same installations are first. */
export const rolloutBucket = (seed: string, version: string): number =>
  createHash("sha256").update(`${seed}:${version}`).digest().readUInt32BE(0) % 100;

/**
 * Without a numeric percentage or without a bucket there is no limit. The comparison is strict, so
 * 0 admits no bucket and 100 admits all from 0 to 99.
 */
const isInRollout = (percent: unknown, bucket: number | undefined): boolean =>
  typeof percent !== "number" || bucket === undefined || bucket < percent;

/**
 * A value that is not text becomes the empty string, which isVersion then rejects.
 */
const normalizeVersion = (value: unknown): string =>
  typeof value === "string" ? value.trim().replace(/^v/, "") : "";

const httpsUrl = (value: unknown): string | null =>
  typeof value === "string" && URL.canParse(value) && new URL(value).protocol === "https:" ? value : null;
