import { type IgnoreRule, isIgnoredPath } from "../../../shared/projects/ignore-patterns.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { AttachmentKind } from "../../../shared/threads/thread-items.ts";

/** An image goes into the message itself when it has a data URL; anything else is sent by its path. */
export interface ComposerAttachment {
  readonly id: string;
  readonly kind: AttachmentKind;
  readonly name: string;
  readonly bytes: number;
  readonly dataUrl?: string;
  readonly path?: string;
}

export const maxImagesPerMessage = 6;

const extensions: Readonly<Partial<Record<AttachmentKind, string>>> = {
  image: "png jpg jpeg gif webp heic bmp tiff svg",
  pdf: "pdf",
  audio: "mp3 wav m4a aac flac ogg opus aiff",
  video: "mp4 mov m4v webm mkv avi",
  archive: "zip tar gz tgz rar 7z",
  text: "txt md csv tsv json yaml yml toml xml html htm css js jsx ts tsx py go rs java swift c cpp h sh sql log srt vtt",
};
const kindByExtension: ReadonlyMap<string, AttachmentKind> = new Map(
  Object.entries(extensions).flatMap(([kind, names]) =>
    names.split(" ").map((name) => [name, kind as AttachmentKind] as const),
  ),
);

export function attachmentKindOfFile(name: string, type = ""): AttachmentKind {
  const family = type.slice(0, type.indexOf("/"));
  if (family === "image" || family === "audio" || family === "video") return family;
  if (type === "application/pdf") return "pdf";
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  return kindByExtension.get(extension) ?? (family === "text" ? "text" : "file");
}

export interface AttachmentLimits {
  readonly maxItems: number;
  readonly maxImageBytes: number;
  readonly ignoreRules: readonly IgnoreRule[];
  /** The project's folder, or nothing. */
  readonly root: string;
}

/** A picked, dropped or pasted file. */
export interface FileFacts {
  readonly name: string;
  readonly type: string;
  readonly bytes: number;
  /** Empty for data without a place on the disk. */
  readonly path: string;
  readonly isFolder?: boolean;
  /** Absent for a file that is not sent as a picture, and while it has not been read. */
  readonly dataUrl?: string;
}

export interface AddedFiles {
  readonly items: readonly ComposerAttachment[];
  readonly messages: readonly string[];
  /** There is no room for any further file. */
  readonly isFull: boolean;
}

export const countImages = (items: readonly ComposerAttachment[]): number =>
  items.filter(({ dataUrl }) => dataUrl !== undefined).length;

/** Most models refuse other kinds of pictures, and a refused one would stay in the conversation. */
const readableImages = new Set(["image/png", "image/jpeg", "image/gif", "image/webp"]);

export const isSentAsPicture = ({ type, bytes }: FileFacts, { maxImageBytes }: AttachmentLimits): boolean =>
  readableImages.has(type) && bytes <= maxImageBytes;

/** Adds one more file to what is attached already, or tells why it can't be. */
export function addFile(added: AddedFiles, file: FileFacts, limits: AttachmentLimits): AddedFiles {
  const { items, messages } = added;
  const withItem = (item: Omit<ComposerAttachment, "id" | "kind" | "bytes">): AddedFiles => {
    const kind = attachmentKindOfFile(file.name, file.type);
    return { ...added, items: [...items, { id: newId(), kind, bytes: file.bytes, ...item }] };
  };
  const refuse = (message: string): AddedFiles => ({ ...added, messages: [...messages, message] });

  if (items.length >= limits.maxItems) {
    return { ...refuse(translate("panel.composer.maxFilesError", { max: limits.maxItems })), isFull: true };
  }
  if (isIgnoredPath(file.path || file.name, limits.root, limits.ignoreRules)) {
    return refuse(translate("panel.composer.orvaneIgnoreError", { name: file.name || file.path }));
  }
  // Only files go with a message: a folder would be left behind without a word.
  if (file.isFolder) return refuse(translate("core.fsops.notAFile", { path: file.name }));
  const place = file.path ? { path: file.path } : {};
  if (file.dataUrl !== undefined && countImages(items) < maxImagesPerMessage) {
    const name = file.name || translate("panel.composer.defaultImageName");
    return withItem({ name, dataUrl: file.dataUrl, ...place });
  }
  if (file.path) {
    return items.some(({ path }) => path === file.path) ? added : withItem({ name: file.name, ...place });
  }
  const name = file.name || translate("panel.composer.pastedFileFallback");
  return refuse(translate("panel.composer.pasteFileError", { name }));
}

export const newId = (): string => `${Date.now()}-${Math.random().toString(36).slice(2)}`;
