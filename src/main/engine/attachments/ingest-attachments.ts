import { realpath, stat } from "node:fs/promises";
import { basename, isAbsolute, relative } from "node:path";
import { isInside } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { isKeptFromAgents } from "../../workspace/guard/guard.ts";
import { ignorePatternsFor } from "../../workspace/guard/paths/ignore-files.ts";
import type { EngineContext } from "../engine-context.ts";
import type { IngestedAttachments } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { attachmentKindOf } from "./attachment-kind.ts";
import { attachmentsFolder, hideFromGit } from "./attachments-folder.ts";
import { copyInto } from "./copy-into.ts";
import { type AttachedFile, describeAttachment, sizeText } from "./describe-attachment.ts";
import { type RunTool, runMediaTool } from "./media-facts.ts";

type FoundFile = Omit<AttachedFile, "shownPath">;

/**
 * Reads a message's attachments, and copies outside ones to where the agent works. Nothing is copied if any
 * of them can't be sent.
 */
export async function ingestAttachments(
  { settings, remote }: Pick<EngineContext, "settings" | "remote">,
  thread: LiveThread,
  paths: readonly string[],
  run: RunTool = runMediaTool(process.platform, thread.run?.signal),
): Promise<IngestedAttachments> {
  const files = paths.length > 0 ? await filesToSend(settings, thread, paths) : [];
  const { summary } = thread;
  if (files.length === 0) return { metas: [], text: "" };

  const shownPaths = summary.remote
    ? await sendToServer(remote, thread, files)
    : await bringIn(summary.cwd, files);
  const descriptions: string[] = [];
  for (const [index, file] of files.entries()) {
    descriptions.push(await describeAttachment({ ...file, shownPath: shownPaths[index] ?? file.path }, run));
  }
  return {
    metas: files.map(({ name, path, kind, size }) => ({ name, path, kind, size })),
    text: ["\n", introduction, ...descriptions].join("\n"),
  };
}

/** The person attached these files. Commands may process them where needed. */
const introduction =
  "Kullanıcının eklediği dosyalar (yollar proje klasörüne göre; ses/video gibi dosyaları gerekirse komutlarla işleyebilirsin):";

/** Rejects when one of them is too large or kept from agents. */
async function filesToSend(
  settings: EngineContext["settings"],
  { summary }: LiveThread,
  paths: readonly string[],
): Promise<readonly FoundFile[]> {
  const { maxAttachments, maxAttachmentMB, orvaneIgnorePatterns } = settings.prefs();
  // No path of a server means anything on this computer. A worktree keeps the rules of its project.
  const folders = summary.remote ? [] : [summary.cwd, summary.projectPath];
  const patterns = await ignorePatternsFor(orvaneIgnorePatterns, ...folders);
  const files: FoundFile[] = [];
  for (const path of paths.slice(0, maxAttachments)) {
    const file = isAbsolute(path) ? await findFile(path) : undefined;
    if (!file) continue;
    for (const root of folders.length > 0 ? folders : ["/"]) {
      if (!(await isKeptFromAgents(path, root, patterns))) continue;
      throw new Error(`${file.name}: ${translate("core.orvaneignore.denyReason")}`);
    }
    if (file.size > maxAttachmentMB * 1024 ** 2) {
      const size = sizeText(file.size);
      const fault = { name: file.name, size, limitMb: maxAttachmentMB };
      throw new Error(translate("core.attachments.fileTooLarge", fault));
    }
    files.push(file);
  }
  return files;
}

/** Returns undefined for a folder, or for a file that was deleted meanwhile. */
async function findFile(path: string): Promise<FoundFile | undefined> {
  const status = await stat(path).catch(() => undefined);
  if (!status?.isFile()) return undefined;
  return {
    path: await realpath(path),
    name: basename(path),
    kind: attachmentKindOf(path),
    size: status.size,
  };
}

/** Returns the files' paths relative to the agent's folder. */
async function bringIn(cwd: string, files: readonly FoundFile[]): Promise<readonly string[]> {
  const root = await realpath(cwd);
  const isAnyOutside = files.some(({ path }) => !isInside(root, path));
  const folder = isAnyOutside ? await attachmentsFolder(cwd) : root;
  const places: string[] = [];
  for (const { path, name } of files) {
    places.push(relative(root, isInside(root, path) ? path : await copyInto(folder, path, name)));
  }
  if (isAnyOutside) await hideFromGit(cwd, folder);
  return places;
}

async function sendToServer(
  remote: EngineContext["remote"],
  thread: LiveThread,
  files: readonly FoundFile[],
): Promise<readonly string[]> {
  const places: string[] = [];
  for (const file of files) places.push(await remote.addAttachment(thread, file));
  return places;
}
