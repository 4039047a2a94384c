import { fileURLToPath } from "node:url";
import type { WebLoad } from "../../../desktop/web-pages.ts";
import { matchBlockedSite } from "../../../shared/system/blocked-sites.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { isFileAddress } from "./addresses.ts";

export interface FileAccess {
  /** Its real path lies in a project, a worktree or the folder of a task. */
  readonly isKnown: boolean;
  /** Agents may not read it: it is ignored, the application's own data, or in a folder of keys. */
  readonly isPrivate: boolean;
}

export interface LoadRuleSources {
  blockedSites(): readonly string[];
  fileAccess(path: string): Promise<FileAccess>;
}

/** Who has been using a tab. */
export interface TabUse {
  /** An agent has acted in it since the person last navigated it. */
  readonly isAgents: boolean;
  /** That was less than 20 seconds ago. */
  readonly isAgentActive: boolean;
}

/** What may be loaded in the built-in browser. Each rule returns the text of its refusal, or undefined. */
export class LoadRules {
  private readonly sources: LoadRuleSources;

  constructor(sources: LoadRuleSources) {
    this.sources = sources;
  }

  /** For every document and local file that a tab is about to request. */
  async loadRefusal(load: Omit<WebLoad, "page">, use: TabUse): Promise<string | undefined> {
    const { address, cause, kind, from } = load;
    if (!URL.canParse(address)) return translate("core.browserPolicy.invalidUrl");
    if (!isFileAddress(address)) return use.isAgentActive ? this.siteRefusal(address) : undefined;
    if (cause === "application") return use.isAgents ? this.agentRefusal(address) : undefined;

    const refusal = translate("core.browser.webCannotOpenLocalFile");
    if (cause === "redirect" || (kind === "page" && !isFileAddress(from))) return refusal;
    // A page that the person has opened from elsewhere on the disk keeps its own pictures and styles.
    const isPersonsPage = kind !== "page" && !use.isAgents && isFileAddress(from);
    if (isPersonsPage && !(await this.access(from)).isKnown) return undefined;
    const { isKnown, isPrivate } = await this.access(address);
    if (!isKnown) return refusal;
    // A frame shows the file's text, and an agent could take a screenshot of it at any later time.
    return isPrivate && (use.isAgents || kind === "frame")
      ? translate("core.orvaneignore.denyReason")
      : undefined;
  }

  /** For an address that an agent asks to open. */
  async agentRefusal(address: string): Promise<string | undefined> {
    if (isFileAddress(address) && !(await this.access(address)).isKnown) {
      return translate("core.browser.agentLocalFileRestricted");
    }
    return this.shownPageRefusal(address);
  }

  /** For a page that is open already, perhaps because the person opened it, and that an agent wants to use. */
  async shownPageRefusal(address: string): Promise<string | undefined> {
    if (!isFileAddress(address)) return this.siteRefusal(address);
    return (await this.access(address)).isPrivate ? translate("core.orvaneignore.denyReason") : undefined;
  }

  siteRefusal(address: string): string | undefined {
    // A blob belongs to the site that made it.
    const site = matchBlockedSite(address.replace(/^blob:/, ""), this.sources.blockedSites());
    return site === undefined ? undefined : translate("core.permissions.deny.blockedSite", { site });
  }

  private async access(address: string): Promise<FileAccess> {
    const path = toPath(address);
    return path === undefined ? { isKnown: false, isPrivate: false } : this.sources.fileAccess(path);
  }
}

function toPath(address: string): string | undefined {
  try {
    const path = fileURLToPath(address);
    return path.includes("\0") ? undefined : path;
  } catch {
    // It names another host, or has an encoded slash.
    return undefined;
  }
}
