/** The guard reads lines for cmd.exe and PowerShell as if they were for a POSIX shell. */
import type { Place } from "../place.ts";

/** For cmd.exe neither a single quote nor a backslash takes the meaning from "&". */
export const quotedForPosixOnly = /'|\\["&|<>()]/;

/** `type %USERPROFILE%\a` becomes `type ${USERPROFILE}/a`. */
export const inPosixForm = (line: string): string =>
  line
    .replaceAll("\\", "/")
    .replace(/\^(?=\S)/g, "")
    .replace(/%(\w+)%|\$env:(\w+)/gi, (_all, first?: string, second?: string) => {
      return `\${${(first ?? second ?? "").toUpperCase()}}`;
    });

/** Variables that name the home folder or something in it. */
export const windowsVariables = ({ home, cwd }: Place): Readonly<Record<string, string>> => ({
  USERPROFILE: home,
  HOMEDRIVE: "",
  HOMEPATH: home,
  APPDATA: `${home}/AppData/Roaming`,
  LOCALAPPDATA: `${home}/AppData/Local`,
  CD: cwd,
});
