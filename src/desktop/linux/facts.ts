import { homedir, tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import type { DesktopFolders } from "../desktop.ts";

export function desktopFolders(name: string, env: NodeJS.ProcessEnv): DesktopFolders {
  const home = homedir();
  const configured = env.XDG_CONFIG_HOME ?? "";
  const applicationData = isAbsolute(configured) ? configured : join(home, ".config");
  return { home, applicationData, userData: join(applicationData, name), temporary: tmpdir() };
}

/** The person's language as a tag such as "pt-BR", from a setting such as "pt_BR.UTF-8". */
export function systemLocale(env: NodeJS.ProcessEnv): string {
  const locale = env.LC_ALL || env.LC_MESSAGES || env.LANG || "C";
  // The list of preferred languages counts only where there is a locale at all.
  const isPlain = /^(C|POSIX)\b/.test(locale);
  const preferred = (isPlain ? "" : (env.LANGUAGE ?? "").split(":")[0]) || locale;
  const [, language, region, script] =
    /^([a-z]{2,3})(?:_([A-Z]{2}))?(?:\.[^@]*)?(?:@(\w+))?$/.exec(preferred) ?? [];
  if (language === undefined) return "en";
  const scripts: Record<string, string> = { latin: "Latn", cyrillic: "Cyrl", devanagari: "Deva" };
  return [language, scripts[script ?? ""], region].filter(Boolean).join("-");
}
