import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools } from "../../../shared/threads/tool-names.ts";
import { baseName } from "./paths.ts";
import { commandText } from "./tool-input.ts";

const extensions = "(?:png|jpe?g|gif|webp|svg|bmp|avif)";

const imagePath = new RegExp(
  `(?<=^|[\\s'"\`(=])(?:~|\\.{0,2}/)?[\\p{L}\\p{N}_@%+~./\\\\-]*[\\p{L}\\p{N}_-]\\.${extensions}(?=$|[\\s'"\`),;])`,
  "gimu",
);

/** Calls and programs that write a picture, and options that name one as their output. */
const writesImages = new RegExp(
  [
    "\\.save\\(|savefig\\(|imwrite\\(|toFile\\(|writeFile|write_bytes|--output",
    "\\b(?:sips|magick|convert|rsvg-convert|inkscape|ffmpeg|screencapture|qlmanage)\\b",
    `(?:>\\s*|-o\\s+)\\S+\\.${extensions}\\b`,
  ].join("|"),
  "i",
);

/** The pictures that a shell command made, as it spells them. */
export function imagesFromCommand(command: string, output: string): readonly string[] {
  const candidates = [...new Set(command.match(imagePath) ?? [])];
  if (candidates.length === 0 || writesImages.test(command)) return candidates;
  return candidates.filter((path) => output.includes(baseName(path)));
}

export function commandImagePaths(item: ToolItem): readonly string[] {
  if (!commandTools.has(item.toolName) || item.status !== "done") return [];
  return imagesFromCommand(commandText(item), item.output ?? "");
}
