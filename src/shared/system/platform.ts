/**
 * The operating system as it names itself. Rules that differ by system take it as an argument, so
 * that each of them can be tried on any machine.
 */
export type Platform = NodeJS.Platform;

/** The source of platform information: `process` in the main process, `navigator` in a page. */
export interface Host {
  readonly process?: {
    readonly platform?: Platform;
    readonly env?: Readonly<Record<string, string | undefined>>;
  };
  readonly navigator?: {
    readonly platform?: string;
    readonly userAgent?: string;
    readonly languages?: readonly string[];
    readonly language?: string;
  };
}

export function detectPlatform({ process, navigator }: Host = globalThis): Platform {
  if (process?.platform) return process.platform;
  const name = navigator?.platform || navigator?.userAgent;
  if (!name || /mac/i.test(name)) return "darwin";
  return /win/i.test(name) ? "win32" : "linux";
}
