import { isInside } from "../../../../shared/node/paths.ts";
import { couldBe, hasWildcard } from "../paths/path-pattern.ts";
import { fullPath, type Place } from "../place.ts";
import type { Word } from "../shell/read-command.ts";

/** True when the word, read as a path, leads out of the working folder, also through a link. */
export function leavesFolder({ text, glob }: Word, place: Place): boolean {
  const { cwd, disk } = place;
  // "~name" is somebody's home, "~+" and the like belong to the shell.
  if (/^~[^/]/.test(text)) return true;
  const leaves = (path: string) => !isInside(disk.realPath(cwd), disk.realPath(fullPath(path, place)));
  if (!glob) return text !== "" && leaves(text);

  // "*/" finds folders only.
  const path = text.replace(/\/+$/, "");
  const nameAt = path.lastIndexOf("/") + 1;
  const folder = path.slice(0, nameAt) || ".";
  if (hasWildcard(folder)) return true;
  const pattern = path.slice(nameAt);
  const links = disk.links(fullPath(folder, place)).filter((name) => couldBe(name, pattern));
  return [folder, ...links.map((name) => `${folder}/${name}`)].some(leaves);
}

/** The same for an argument of which only "option=value" names a place. */
export function valueLeavesFolder(arg: Word, place: Place): boolean {
  if (!arg.text.startsWith("-")) return leavesFolder(arg, place);
  const equals = arg.text.indexOf("=");
  return equals > 0 && leavesFolder({ text: arg.text.slice(equals + 1), glob: arg.glob }, place);
}
