/*
 * Decides whether a "find" command only reads by using up its arguments from the front: leading
 * options, then starting folders, then conditions. A condition that no list names is refused,
 * which is how "-delete" and "-exec" fail.
 */
import type { Place } from "../place.ts";
import type { Word } from "../shell/read-command.ts";
import { leavesFolder } from "./leaves-folder.ts";

const names = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

const leadingOptions = names("-E -H -L -P -s -x -X -d");
const plainPrimaries = names(
  `-print -print0 -prune -empty -depth -follow -xdev -mount -ls -true -false -not ! -o -or -a -and ( )
  -nouser -nogroup -readable -writable -executable -quit`,
);
const valuePrimaries = names(
  `-name -iname -path -ipath -wholename -iwholename -lname -ilname -type -xtype -maxdepth -mindepth -size
  -mtime -mmin -atime -amin -ctime -cmin -Btime -Bmin -newer -anewer -cnewer -perm -user -group -uid -gid
  -regex -iregex -links -inum -samefile -fstype -flags -regextype`,
);
/**
 * The value of these is a file that find looks at, so it must not lead out of the working folder.
 */
const filePrimaries = names("-newer -anewer -cnewer -samefile");

/** Whether these arguments of "find" only read. */
export function isReadOnlyFind(args: readonly Word[], place: Place): boolean {
  const rest = [...args];
  while (rest[0] && leadingOptions.has(rest[0].text)) rest.shift();
  while (rest[0] && !/^(?:-|[!()]$)/.test(rest[0].text)) {
    const start = rest.shift();
    if (start && leavesFolder(start, place)) return false;
  }
  // The names that a wildcard gives could be read as further conditions.
  if (rest.some((word) => word.glob)) return false;
  for (let primary = rest.shift(); primary; primary = rest.shift()) {
    if (plainPrimaries.has(primary.text)) continue;
    if (!valuePrimaries.has(primary.text) && !/^-newer[aBcmt]{2}$/.test(primary.text)) return false;
    // The value is taken together with its condition, so in "-name -delete" the second word is
    // just a name. A missing value is refused.
    const value = rest.shift();
    if (!value || (filePrimaries.has(primary.text) && leavesFolder(value, place))) return false;
  }
  return true;
}
