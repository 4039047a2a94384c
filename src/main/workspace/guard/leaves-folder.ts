import { isInside } from "../../../shared/node/paths.ts";
import { fullPath, type Place } from "./place.ts";
import type { Word } from "./read-command.ts";

/** True when the word, read as a path, leads out of the working folder, also through a link. */
export function leavesFolder({ text, glob }: Word, place: Place): boolean {
  const { cwd, disk } = place;
  // "~name" is somebody's home, "~+" and the like belong to the shell.
  if (/^~[^/]/.test(text)) return true;
  const leaves = (path: string) => !isInside(disk.realPath(cwd), disk.realPath(fullPath(path, place)));
  if (!glob) return text !== "" && leaves(text);

  const nameAt = text.lastIndexOf("/") + 1;
  const folder = text.slice(0, nameAt) || ".";
  if (/[*?[]/.test(folder)) return true;
  // Whatever the wildcards mean, the names that they find begin and end like this.
  const parts = text.slice(nameAt).split(/[*?[](?:.*[*?\]])?/);
  const [start = "", end = ""] = [parts.at(0), parts.at(-1)];
  const links = disk.list(fullPath(folder, place)).filter((entry) => entry.isLink);
  return (
    leaves(folder) ||
    links.some(({ name }) => name.startsWith(start) && name.endsWith(end) && leaves(`${folder}/${name}`))
  );
}

/** The same for an argument of which only "option=value" names a place. */
export function valueLeavesFolder(arg: Word, place: Place): boolean {
  if (!arg.text.startsWith("-")) return leavesFolder(arg, place);
  const equals = arg.text.indexOf("=");
  return equals > 0 && leavesFolder({ text: arg.text.slice(equals + 1), glob: arg.glob }, place);
}
