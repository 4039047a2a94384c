/*
 * Shows the pictures of a turn as tiles that open the file or reveal it in its folder. The outer
 * component settles the root and the heading, and each tile resolves its own path and loads its
 * own picture.
 */
import { useContext } from "react";
import { Button } from "../../base/controls/button.tsx";
import { ImageIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { OpenTargetContext } from "../markdown/open-target.ts";
import { usePictureFile } from "../markdown/use-picture-file.ts";
import { baseName } from "../tools/paths.ts";
import styles from "./created-images.module.css";

/** The pictures that the agent made in a turn. Those on a server can't be shown. */
export function CreatedImages({ paths }: { readonly paths: readonly string[] }) {
  const { t } = useLocale();
  const { root } = useContext(OpenTargetContext);
  // Without a root, relative paths can't be resolved, so the section is left out. Past this line
  // `root` is a string that isn't empty.
  if (paths.length === 0 || !root) return null;
  const title = t("panel.thread.createdImages.title", { count: paths.length });
  return (
    <section className={styles.images} aria-label={title}>
      <h4>
        <ImageIcon size={14} />
        {title}
      </h4>
      <div className={styles.tiles}>
        {paths.map((path) => (
          <CreatedImage key={path} path={path} root={root} />
        ))}
      </div>
    </section>
  );
}

/**
 * One component for each path, because a hook loads the picture and hooks can't be called in a
 * loop of changing length.
 */
function CreatedImage({ path, root }: { readonly path: string; readonly root: string }) {
  const { t } = useLocale();
  const { open } = useContext(OpenTargetContext);
  // An absolute path is kept. With the root "/work/site", "out/a.png" becomes
  // "/work/site/out/a.png".
  const fullPath = path.startsWith("/") ? path : `${root}/${path}`;
  // As long as there is no picture, the tile shows an icon; opening and revealing work regardless,
  // as they need only the path.
  const picture = usePictureFile(root, fullPath);
  const name = baseName(path);
  return (
    <figure className={styles.tile}>
      <button
        type="button"
        title={t("panel.thread.openInDefaultAppTitle", { path: name })}
        onClick={() => void open(fullPath)}
      >
        {picture ? <img src={picture} alt={name} draggable={false} /> : <ImageIcon size={22} />}
      </button>
      <figcaption>
        <OneLine kind="name" title={fullPath}>
          {name}
        </OneLine>
        <Button look="link" onClick={() => void window.orvane.revealPath(fullPath)}>
          {t("panel.thread.createdImages.reveal")}
        </Button>
      </figcaption>
    </figure>
  );
}
