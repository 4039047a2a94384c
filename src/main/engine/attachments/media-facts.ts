import { runChild } from "../../../shared/node/run-child.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Returns the program's output; undefined if it failed. */
export type RunTool = (program: string, ...args: readonly string[]) => Promise<string>;

const limits = { timeoutMs: 30_000, maxBytes: 16 * 1024 * 1024 };

/** The programs that read media files come with macOS. Elsewhere the agent finds its own way if it needs to. */
export const runMediaTool =
  (platform: Platform, signal?: AbortSignal): RunTool =>
  async (program, ...args) => {
    if (platform !== "darwin") return "";
    const result = await runChild(program, args, { ...limits, signal }).catch(() => undefined);
    return result?.code === 0 ? result.stdout.toString() : "";
  };

const readPdf = `function run(argv) {
  ObjC.import("PDFKit");
  const file = $.PDFDocument.alloc.initWithURL($.NSURL.fileURLWithPath(argv[0]));
  return file.isNil() ? "" : file.string.js;
}`;

export const pdfText = async (path: string, run: RunTool): Promise<string> =>
  (await run("osascript", "-l", "JavaScript", "-e", readPdf, path)).trim();

/** Such as "2m 5s"; empty if unknown. */
export async function mediaDuration(path: string, run: RunTool): Promise<string> {
  const told = /estimated duration:\s*([\d.]+)/i.exec(await run("afinfo", path))?.[1];
  const length =
    Number(told) || Number(await run("mdls", "-raw", "-name", "kMDItemDurationSeconds", path)) || 0;
  if (length <= 0) return "";
  const seconds = Math.round(length);
  return seconds < 60
    ? translate("core.stats.durationSec", { seconds: Math.max(1, seconds) })
    : translate("core.attachments.durationMinSec", {
        minutes: Math.floor(seconds / 60),
        seconds: seconds % 60,
      });
}
