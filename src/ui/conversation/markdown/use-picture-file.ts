import { useEffect, useState } from "react";
import { isInlinedPicture } from "./link-url-policy.ts";

/** The picture as a data URL once it is read; undefined for a file that is no picture of the folder, or an SVG. */
export function usePictureFile(root: string | undefined, path: string): string | undefined {
  const key = `${root}\n${path}`;
  const [picture, setPicture] = useState<{ readonly key: string; readonly dataUrl: string }>();
  useEffect(() => {
    if (!root || !path) return undefined;
    let isCurrent = true;
    const read = async () => {
      const answer = await window.orvane.readFile(root, path);
      const dataUrl = answer.ok ? answer.file.dataUrl : undefined;
      if (isCurrent && dataUrl && isInlinedPicture(dataUrl)) setPicture({ key, dataUrl });
    };
    void read();
    return () => {
      isCurrent = false;
    };
  }, [root, path, key]);
  return picture?.key === key ? picture.dataUrl : undefined;
}
