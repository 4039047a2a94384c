import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { Emitter, type Unsubscribe } from "../../../shared/emitter.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import {
  emptyPolicy,
  type ManagedPolicy,
  type PolicyStatus,
  policyRevision,
} from "../../../shared/settings/policy.ts";
import { loadStoredPolicy, mergeDevicePolicy } from "../../../shared/settings/policy-document.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import type { ConnectionStore } from "../store/connection.ts";
import { readOrCreateId } from "../stored-id.ts";
import { type DevicePolicy, devicePolicyPaths, readDevicePolicy } from "./device-policy.ts";

export interface PolicyClientOptions {
  readonly userData: string;
  readonly appVersion: string;
  readonly platform: Platform;
  readonly connection: Pick<ConnectionStore, "gatewayUrl" | "apiKey" | "keyFingerprint" | "onConnection">;
  /** Instead of the places where administrators install the file. */
  readonly devicePath?: string;
}

/** The organisation's policy as the gateway last answered it. */
interface PolicyCache {
  readonly policy: ManagedPolicy;
  readonly etag: string | null;
  readonly fetchedAt: number | null;
  /** The account that it was fetched for. */
  readonly gateway: string;
}

const refreshMs = 5 * 60_000;
const timeoutMs = 10_000;

/**
 * Provides the organisation's policy for the current account: from the gateway, from a cache of its last
 * response, and from a file on this computer. When the account changes, the old policy stops applying at
 * once, and the new one applies when the gateway has responded.
 */
export class PolicyClient {
  private readonly options: PolicyClientOptions;
  private readonly installId: string;
  private readonly changes = new Emitter<[ManagedPolicy]>();
  private readonly stopFollowing: Unsubscribe;
  private cache: PolicyCache;
  private device: DevicePolicy;
  private isStale = false;
  private reported = emptyPolicy.revision;
  private underWay: { readonly account: string; readonly answer: Promise<boolean> } | undefined;
  private timer: NodeJS.Timeout | undefined;

  static async open(options: PolicyClientOptions): Promise<PolicyClient> {
    const [cache, installId, device] = await Promise.all([
      readCache(options.userData),
      readOrCreateId(join(options.userData, "policy-client-id")),
      readDevicePolicy(pathsOf(options)),
    ]);
    return new PolicyClient(options, cache, installId, device);
  }

  private constructor(
    options: PolicyClientOptions,
    cache: PolicyCache,
    installId: string,
    device: DevicePolicy,
  ) {
    this.options = options;
    this.cache = cache;
    this.installId = installId;
    this.device = device;
    this.stopFollowing = options.connection.onConnection(() => {
      this.isStale = false;
      this.report();
      void this.refresh();
    });
  }

  /** What is in force now. */
  current(): ManagedPolicy {
    const organisation = this.cache.gateway === this.account() ? this.cache.policy : emptyPolicy;
    return mergeDevicePolicy(organisation, this.device.document);
  }

  status(): PolicyStatus & { readonly deviceIssues: number } {
    return {
      fetchedAt: this.cache.gateway === this.account() ? this.cache.fetchedAt : null,
      stale: this.isStale,
      device: this.device.document !== null,
      deviceIssues: this.device.issueCount,
    };
  }

  /**
   * Called for every policy that differs from the previous one, or from the one that was marked as applied.
   */
  onChange(listener: (policy: ManagedPolicy) => void): Unsubscribe {
    return this.changes.subscribe(listener);
  }

  markApplied(revision: string): void {
    this.reported = revision;
  }

  /** Fetches the policy now, and again every few minutes. */
  start(): void {
    if (this.timer) return;
    this.timer = setInterval(() => void this.refresh(), refreshMs).unref();
    void this.refresh();
  }

  dispose(): void {
    this.stopFollowing();
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** Returns whether the gateway provided its policy. Callers for the same account share one request. */
  refresh(): Promise<boolean> {
    const account = this.account();
    if (this.underWay?.account === account) return this.underWay.answer;
    const attempt = { account, answer: this.fetchOnce(account) };
    this.underWay = attempt;
    return attempt.answer.finally(() => {
      if (this.underWay === attempt) this.underWay = undefined;
    });
  }

  /** Address and key together. Another account's policy never applies. */
  private account(): string {
    const { gatewayUrl, keyFingerprint } = this.options.connection;
    return `${gatewayUrl()}#${keyFingerprint()}`;
  }

  private async fetchOnce(account: string): Promise<boolean> {
    const { connection, userData } = this.options;
    const [address, key] = [connection.gatewayUrl(), connection.apiKey()];
    this.device = await readDevicePolicy(pathsOf(this.options));
    const fetched = key === null ? undefined : await this.askGateway(address, key, account);
    // The person may have changed the account meanwhile; the new one has its own request.
    if (account !== this.account()) return false;
    if (fetched) {
      this.cache = fetched;
      await writeCache(userData, fetched);
    }
    this.isStale = key !== null && !fetched;
    this.report();
    return fetched !== undefined;
  }

  /** Returns undefined without a usable response; the previous policy then stays in force. */
  private async askGateway(address: string, key: string, account: string): Promise<PolicyCache | undefined> {
    const known = this.cache.gateway === account ? this.cache : undefined;
    try {
      const response = await fetch(`${address}/api/v1/desktop/config`, {
        headers: {
          Authorization: `Bearer ${key}`,
          "X-Tavrino-Install": this.installId,
          "X-Tavrino-Version": this.options.appVersion,
          "X-Tavrino-Platform": this.options.platform,
          ...(known?.etag && { "If-None-Match": known.etag }),
        },
        signal: AbortSignal.timeout(timeoutMs),
      });
      const answer = { fetchedAt: Date.now(), gateway: account };
      if (response.status === 304) return known && { ...known, ...answer };
      if (response.status === 404) return { ...answer, policy: emptyPolicy, etag: null };
      const body: unknown = response.ok ? await response.json() : undefined;
      const policy = isRecord(body) && readPolicy(body.policy);
      return policy ? { ...answer, policy, etag: response.headers.get("etag") } : undefined;
    } catch {
      return undefined;
    }
  }

  private report(): void {
    const policy = this.current();
    if (policy.revision === this.reported) return;
    this.reported = policy.revision;
    this.changes.emit(policy);
  }
}

const pathsOf = ({ devicePath, platform }: PolicyClientOptions): readonly string[] =>
  devicePath === undefined ? devicePolicyPaths(platform, process.env) : [devicePath];

/** Changes are detected by the revision, so every policy with content needs one. */
function readPolicy(stored: unknown): ManagedPolicy | null {
  const policy = loadStoredPolicy(stored);
  return policy?.revision === emptyPolicy.revision ? policyRevision(policy) : policy;
}

const cacheFile = (userData: string): string => join(userData, "managed-policy.json");

async function readCache(userData: string): Promise<PolicyCache> {
  const none = { policy: emptyPolicy, etag: null, fetchedAt: null, gateway: "" };
  try {
    const stored: unknown = JSON.parse(await readFile(cacheFile(userData), "utf8"));
    const policy = isRecord(stored) && readPolicy(stored.policy);
    if (!policy || typeof stored.gateway !== "string") return none;
    return {
      policy,
      etag: typeof stored.etag === "string" ? stored.etag : null,
      fetchedAt: typeof stored.fetchedAt === "number" ? stored.fetchedAt : null,
      gateway: stored.gateway,
    };
  } catch {
    return none;
  }
}

/** Without the file the policy applies all the same, until the application ends. */
const writeCache = (userData: string, cache: PolicyCache): Promise<void> =>
  writeFileAtomic(cacheFile(userData), JSON.stringify(cache)).catch(() => {});
