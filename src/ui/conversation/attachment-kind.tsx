import { translate } from "../../shared/texts/translate.ts";
import type { AttachmentKind } from "../../shared/threads/thread-items.ts";
import {
  ArchiveIcon,
  AudioIcon,
  FileIcon,
  type Icon,
  ImageIcon,
  PdfIcon,
  VideoIcon,
} from "../base/controls/icons.tsx";

const icons: Readonly<Record<AttachmentKind, Icon>> = {
  image: ImageIcon,
  pdf: PdfIcon,
  audio: AudioIcon,
  video: VideoIcon,
  archive: ArchiveIcon,
  text: FileIcon,
  file: FileIcon,
};

export function AttachmentIcon({
  kind,
  size = 16,
}: {
  readonly kind: AttachmentKind;
  readonly size?: number;
}) {
  const KindIcon = icons[kind];
  return <KindIcon size={size} />;
}

export const attachmentKindLabel = (kind: AttachmentKind): string => translate(`wb.attachments.kind.${kind}`);

const megabyte = 1024 ** 2;
const gigabyte = 1024 ** 3;

export function formatFileSize(bytes: number): string {
  if (bytes >= gigabyte) return `${(bytes / gigabyte).toFixed(1)} GB`;
  if (bytes >= megabyte) return `${(bytes / megabyte).toFixed(1)} MB`;
  return `${Math.max(1, Math.round(bytes / 1024))} KB`;
}
