import type { FileChange } from "../../../shared/projects/changes.ts";
import { baseName } from "../tools/paths.ts";

const webPage = /\.html?$/i;
const startPage = /^index\.html?$/i;
const documentOrMedia = /\.(pdf|png|jpe?g|gif|svg|webp|mp4|mov|mp3|wav|xlsx|docx|pptx)$/i;

/** What a run most likely was about: the start page of a site, and a document or picture. */
export function openableRunFiles(files: readonly FileChange[]): readonly FileChange[] {
  const present = files.filter(({ status }) => status !== "D");
  const rank = ({ path }: FileChange) => (startPage.test(baseName(path)) ? 0 : 1);
  const depth = ({ path }: FileChange) => path.split("/").length;
  const [page] = present
    .filter(({ path }) => webPage.test(path))
    .toSorted((a, b) => rank(a) - rank(b) || depth(a) - depth(b));
  const document = present.find(({ path }) => documentOrMedia.test(path));
  return [page, document].filter((file) => file !== undefined);
}
