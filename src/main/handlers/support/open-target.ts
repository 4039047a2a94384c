import { realpath, stat } from "node:fs/promises";
import { extname } from "node:path";
import { fileURLToPath } from "node:url";
import type { Desktop } from "../../../desktop/desktop.ts";
import { expandHome } from "../../../shared/node/paths.ts";
import { isAbsoluteAnyPlatform } from "../../../shared/system/platform-paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { executableExtensions } from "../../workspace/guard/paths/special-files.ts";
import { openableExtensions } from "./openable-files.ts";

/**
 * Opens a web address, folder or file from a conversation. The text may be hostile, so anything but a plain
 * document is only revealed in the file manager; in that case it returns true.
 */
export async function openTarget(
  target: string,
  desktop: Pick<Desktop, "openAddress" | "openPath" | "revealPath" | "facts">,
): Promise<boolean> {
  if (/^https?:\/\//i.test(target) && URL.canParse(target)) {
    await desktop.openAddress(target);
    return false;
  }
  const path = localPath(target, desktop.facts.folders.home);
  const realPath = path === undefined ? undefined : await realpath(path).catch(() => undefined);
  if (path === undefined || realPath === undefined) {
    throw new Error(translate("core.main.errors.notFound", { path: target }));
  }
  if (await isHarmless(path, realPath)) {
    await desktop.openPath(realPath);
    return false;
  }
  await desktop.revealPath(realPath);
  return true;
}

function localPath(target: string, home: string): string | undefined {
  try {
    const path = /^file:\/\//i.test(target)
      ? fileURLToPath(target)
      : expandHome(target.replace(/^~\\/, "~/"), home);
    return isAbsoluteAnyPlatform(path) && !path.includes("\0") ? path : undefined;
  } catch {
    // A file URL may name another host.
    return undefined;
  }
}

async function isHarmless(path: string, realPath: string): Promise<boolean> {
  const status = await stat(realPath);
  const extensions = [path, realPath].map((each) => extname(each).toLowerCase());
  // Applications and installers can have the form of a folder.
  if (status.isDirectory()) return extensions.every((extension) => extension === "");
  return (
    status.isFile() &&
    (status.mode & 0o111) === 0 &&
    extensions.every((each) => openableExtensions.has(each) && !executableExtensions.has(each)) &&
    !/\.app(?:\/|$)/i.test(realPath)
  );
}
