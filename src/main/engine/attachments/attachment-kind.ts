/*
 * Sorts a path into an attachment kind by its extension alone, without opening the file.
 */
import { extname } from "node:path";
import type { AttachmentKind } from "../../../shared/threads/thread-items.ts";

const extensions: Readonly<Partial<Record<AttachmentKind, string>>> = {
  image: ".png .jpg .jpeg .gif .webp .heic .bmp .tiff .svg",
  pdf: ".pdf",
  audio: ".mp3 .wav .m4a .aac .flac .ogg .opus .aiff",
  video: ".mp4 .mov .m4v .webm .mkv .avi",
  archive: ".zip .tar .gz .tgz .rar .7z",
  text: `.txt .md .markdown .csv .tsv .json .jsonl .yaml .yml .toml .xml .html .htm .css .scss .js .jsx .ts .tsx
    .mjs .cjs .py .rb .go .rs .java .kt .swift .c .h .cpp .hpp .cs .php .sh .zsh .bash .sql .ini .cfg .conf .log
    .srt .vtt .tex .rtf`,
};

/**
 * Inverts the lists for lookup by extension. Splitting on any whitespace lets the text list run
 * over several lines.
 */
const kinds: ReadonlyMap<string, AttachmentKind> = new Map(
  Object.entries(extensions).flatMap(([kind, list]) =>
    list.split(/\s+/).map((extension) => [extension, kind as AttachmentKind] as const),
  ),
);

/**
 * Only the last extension counts, in upper or lower case: "a.tar.gz" is looked up as .gz and gives
 * archive, "film.MP4" gives video, and an unlisted one gives "file".
 */
export const attachmentKindOf = (path: string): AttachmentKind =>
  kinds.get(extname(path).toLowerCase()) ?? "file";
