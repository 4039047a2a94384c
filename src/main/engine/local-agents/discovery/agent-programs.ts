/*
 * Finds the program behind each agent and works out how to start it. A search for installed
 * programs comes first, and Codex alone can fall back on a copy that the application holds.
 * `launchSpec` joins the program with its environment and stored key, then either starts it
 * directly or names an adapter script that is told where the program is. For Codex, the versions
 * of the person's program and the copy decide which one runs.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { compareVersions } from "../../../../shared/compare-versions.ts";
import { errorCode } from "../../../../shared/errors.ts";
import { canExecute } from "../../../../shared/node/find-program.ts";
import { localAgentCatalog } from "../../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId, LocalAgentRuntime } from "../../../../shared/system/local-agents.ts";
import type { AgentLaunchSpec } from "../protocol/agent-process.ts";
import { type CodexRelease, codexProgramIn, platformKey } from "./codex-releases.ts";
import { downloadCodex, downloadedCodexProgram } from "./download-codex.ts";
import { type ProgramSearch, spawnArguments } from "./program-search.ts";
import { parseAgentVersion } from "./read-status.ts";

export interface AgentProgramsOptions {
  readonly search: ProgramSearch;
  /** Has the adapters in its "node_modules". */
  readonly adaptersFolder: string;
  /** The script in which an adapter runs. */
  readonly hostScript: string;
  /** Where downloaded releases of Codex are kept. */
  readonly codexFolder: string;
  /**
   * Undefined if there is no release to download, in which case Codex can't be installed from
   * here.
   */
  readonly codexRelease: CodexRelease | undefined;
  /**
   * Asked at each launch, so a newly stored key takes effect with the next one. Null means that
   * none is stored.
   */
  readonly keyOf: (agent: LocalAgentId) => string | null;
}

export interface AgentProgram {
  readonly path: string;
  /** It is the application's own copy of Codex. */
  readonly bundled?: true;
}

/**
 * Gemini has no entry because `launchSpec` starts its program directly with a protocol flag.
 */
const adapterPackages = {
  claude: "@agentclientprotocol/claude-agent-acp",
  codex: "@agentclientprotocol/codex-acp",
};

/** Which program stands for each agent, and how its protocol side is started. */
export class AgentPrograms {
  readonly search: ProgramSearch;
  readonly keyOf: AgentProgramsOptions["keyOf"];
  private readonly options: AgentProgramsOptions;

  constructor(options: AgentProgramsOptions) {
    this.options = options;
    this.search = options.search;
    this.keyOf = options.keyOf;
  }

  /**
   * An installed program wins over the copy here, whatever their versions; `codexToRun` compares
   * those later. `isFresh` is passed on to the search.
   */
  async find(agent: LocalAgentId, isFresh = false): Promise<AgentProgram | undefined> {
    const path = await this.search.find(agent, isFresh);
    if (path) return { path };
    const copy = agent === "codex" ? await this.bundledCodex() : undefined;
    return copy ? { path: copy, bundled: true } : undefined;
  }

  /**
   * Claude needs no npm for this answer. Codex needs both a release for this platform and npm, and
   * other agents need npm alone.
   */
  async canInstall(agent: LocalAgentId, isFresh: boolean): Promise<boolean> {
    if (agent === "claude") return true;
    if (agent === "codex" && !this.options.codexRelease) return false;
    return (await this.search.find("npm", isFresh)) !== null;
  }

  /** Downloads from the registry that the person's npm uses, which may be their organisation's mirror. */
  async downloadCodex(signal: AbortSignal, onProgress: (fraction: number) => void): Promise<void> {
    const { codexRelease: release, codexFolder: folder } = this.options;
    if (!release) throw new Error(`There is no download of Codex for ${platformKey}.`);
    const npm = await this.search.find("npm");
    const output = npm ? await this.search.run(npm, ["config", "get", "registry"]) : undefined;
    // Without npm, `output` is undefined, so this one check covers a missing npm, a command that
    // didn't run and one that failed.
    if (output?.code !== 0) throw new Error("npm did not name its registry.");
    await downloadCodex({ release, registry: output.stdout, folder, signal, onProgress });
  }

  /** Undefined when the agent is not installed. */
  async launchSpec(agent: LocalAgentId): Promise<AgentLaunchSpec | undefined> {
    const program = await this.findExisting(agent);
    if (!program) return undefined;
    const key = this.keyOf(agent);
    const env = this.search.environmentFor(program.path);
    // The key is added to the environment of this launch only, under the variable that the
    // catalogue names for the agent.
    if (key) env[localAgentCatalog[agent].keyVariable] = key;
    if (agent === "gemini") {
      const command = spawnArguments(program.path, ["--experimental-acp"], this.search.platform);
      return { kind: "command", ...command, env };
    }
    // Gemini has returned above, so the other branch is Codex. Its path may be changed to the
    // application's copy, while Claude's program is used as found.
    if (agent === "claude") env.CLAUDE_CODE_EXECUTABLE = program.path;
    else env.CODEX_PATH = await this.codexToRun(program);
    const script = await this.entryPointOf(adapterPackages[agent]);
    return { kind: "adapter", host: this.options.hostScript, script, env };
  }

  /** The person's own Codex is used unless it is older than the application's copy. */
  async codexRuntime(ownPath: string): Promise<LocalAgentRuntime> {
    // The three lookups don't depend on each other, so they run side by side.
    const [output, copy, manifest] = await Promise.all([
      this.search.run(ownPath, ["--version"]),
      this.bundledCodex(),
      this.readManifest("@openai/codex"),
    ]);
    const ownVersion = parseAgentVersion(output?.stdout ?? "");
    // The version of the known release comes first; the manifest of the installed package is read
    // for when there is none.
    const bundledVersion = this.options.codexRelease?.version ?? manifest?.version ?? null;
    // The copy wins only if it exists, both versions are known and the person's is lower. With
    // 1.2.0 against 1.3.0 the copy is used; with equal versions, or an unreadable one, the
    // person's own program stays.
    const useOwn =
      !copy || !ownVersion || !bundledVersion || compareVersions(ownVersion, bundledVersion) >= 0;
    return { useOwn, ownVersion, bundledVersion };
  }

  /** The agent may have been installed, moved or removed since the last search. */
  private async findExisting(agent: LocalAgentId): Promise<AgentProgram | undefined> {
    const known = await this.find(agent);
    // A path from an earlier search may no longer be executable. That case and a program not found
    // at all both lead to one fresh search.
    return known && (await canExecute(known.path)) ? known : this.find(agent, true);
  }

  private async codexToRun({ path, bundled }: AgentProgram): Promise<string> {
    // A program that is already the copy needs no comparison with itself.
    const copy = bundled ? undefined : await this.bundledCodex();
    return copy && !(await this.codexRuntime(path)).useOwn ? copy : path;
  }

  private async bundledCodex(): Promise<string | undefined> {
    // A downloaded release goes before the copy that came with the adapter. Each path must be
    // executable to count, so an absent download falls through to the next.
    const { codexRelease, codexFolder } = this.options;
    const downloaded = codexRelease && downloadedCodexProgram(codexFolder, codexRelease);
    const withAdapter = codexProgramIn(this.packageFolder(`@openai/codex-${platformKey}`));
    for (const path of [downloaded, withAdapter]) if (path && (await canExecute(path))) return path;
    return undefined;
  }

  private async entryPointOf(name: string): Promise<string> {
    const manifest = await this.readManifest(name);
    if (!manifest) throw new Error(`The adapter ${name} is missing from this installation.`);
    // npm allows "bin" to be one path or a map from command names to paths; of a map, the first
    // entry is taken.
    const { bin = {} } = manifest;
    const [entry] = typeof bin === "string" ? [bin] : Object.values(bin);
    if (!entry) throw new Error(`No entry point in ${name}`);
    return join(this.packageFolder(name), entry);
  }

  private async readManifest(name: string): Promise<PackageManifest | undefined> {
    try {
      return JSON.parse(await readFile(join(this.packageFolder(name), "package.json"), "utf8"));
    } catch (error) {
      // Only a missing file means that the package isn't installed. Other failures, including
      // malformed JSON, reach the caller.
      if (errorCode(error) === "ENOENT") return undefined;
      throw error;
    }
  }

  private packageFolder(name: string): string {
    return join(this.options.adaptersFolder, "node_modules", name);
  }
}

/**
 * Just the fields that are read here; the parsed JSON isn't checked against them.
 */
interface PackageManifest {
  readonly version?: string;
  readonly bin?: string | Readonly<Record<string, string>>;
}
