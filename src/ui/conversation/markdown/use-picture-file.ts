import { useEffect, useState } from "react";

/** The picture as a data URL once it is read; undefined for a file that is no picture of the folder. */
export function usePictureFile(root: string | undefined, path: string): string | undefined {
  const key = `${root}\n${path}`;
  const [picture, setPicture] = useState<{ readonly key: string; readonly dataUrl: string }>();
  useEffect(() => {
    if (!root || !path) return undefined;
    let isCurrent = true;
    const read = async () => {
      const answer = await window.orvane.readFile(root, path);
      if (isCurrent && answer.ok && answer.file.dataUrl) setPicture({ key, dataUrl: answer.file.dataUrl });
    };
    void read();
    return () => {
      isCurrent = false;
    };
  }, [root, path, key]);
  return picture?.key === key ? picture.dataUrl : undefined;
}
