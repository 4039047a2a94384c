import { realpath } from "node:fs/promises";
import { isAbsolute, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { isInside } from "../../../shared/node/paths.ts";
import { findTopFolder, type GitOptions, runGit } from "./run-git.ts";

interface Destination {
  readonly options: readonly string[];
  readonly settings?: GitOptions["settings"];
}

/** A remote can be a folder of this computer, and then the repository there runs its hooks here. */
export async function findDestination(folder: string, remote: string): Promise<Destination> {
  const [addresses, project] = await Promise.all([
    runGit(folder, ["remote", "get-url", "--push", "--all", "--", remote]),
    findTopFolder(folder),
  ]);
  const paths = addresses.stdout.toString().trim().split("\n").map(readLocalAddress);
  if (paths.includes(undefined)) return { options: [] };
  const isTrusted = (await Promise.all(paths.map((path = "") => isElsewhere(path, project)))).every(Boolean);
  return {
    // Without the option, git would run whatever program the remote's settings name.
    options: [`--receive-pack=${isTrusted ? "git-receive-pack" : silentReceivePack}`],
    settings: { "protocol.file.allow": "always" },
  };
}

/**
 * A repository that came with a downloaded project can only be named by a relative path. An absolute path was
 * set by someone who knows this computer, and who expects that repository's hooks to run.
 */
async function isElsewhere(path: string, project: string): Promise<boolean> {
  if (!isAbsolute(path) || /^\/(?:proc|dev)\//.test(resolve(path))) return false;
  const realPath = await realpath(path).catch(() => undefined);
  return realPath !== undefined && !isInside(project, realPath);
}

const silentReceivePack = [
  "git",
  "-c core.hooksPath=/dev/null",
  "-c core.fsmonitor=false",
  "-c core.alternateRefsCommand=true",
  "-c receive.autogc=false",
  "-c receive.denyCurrentBranch=refuse",
  "receive-pack",
].join(" ");

/** Returns the local path in a remote's address, distinguishing it from "host:path" as git does. */
function readLocalAddress(address: string): string | undefined {
  if (address.startsWith("file://")) return pathOfUrl(address);
  const isLocal = !/^[^/]*:/.test(address) || (process.platform === "win32" && /^[a-z]:/i.test(address));
  return isLocal ? address : undefined;
}

function pathOfUrl(address: string): string {
  try {
    return fileURLToPath(address);
  } catch {
    return "";
  }
}
