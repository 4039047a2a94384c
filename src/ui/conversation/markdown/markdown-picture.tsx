import { useContext } from "react";
import { isInlinedPicture } from "./link-url-policy.ts";
import { MarkdownLink } from "./markdown-link.tsx";
import styles from "./markdown-view.module.css";
import { fileUrlToPath, isWebAddress, OpenTargetContext } from "./open-target.ts";
import { usePictureFile } from "./use-picture-file.ts";

export interface MarkdownPictureProps {
  readonly src?: string | undefined;
  readonly alt?: string | undefined;
}

/**
 * Shows pictures of the task's folder and those that came with the text. One on the web is a link: to
 * load it would tell its server whatever a tricked agent had put into the address.
 */
export function MarkdownPicture({ src = "", alt = "" }: MarkdownPictureProps) {
  const { root } = useContext(OpenTargetContext);
  const isInlined = isInlinedPicture(src);
  const read = usePictureFile(root, isInlined || isWebAddress(src) ? "" : fileUrlToPath(src));
  const shown = isInlined ? src : read;
  if (shown) return <img className={styles.picture} src={shown} alt={alt} draggable={false} />;
  return <MarkdownLink href={src}>{alt || src}</MarkdownLink>;
}
