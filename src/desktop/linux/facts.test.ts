/*
 * Checks the language tag and the settings folder that are derived from environment variables
 * alone.
 */
import { expect, test } from "vitest";
import { desktopFolders, systemLocale } from "./facts.ts";

// An empty LC_ALL counts as unset. LANGUAGE comes before LANG, except under the plain "C" locale,
// where it is ignored.
test.each([
  [{ LANG: "pt_BR.UTF-8" }, "pt-BR"],
  [{ LANG: "en_GB.UTF-8", LC_MESSAGES: "de_AT@euro" }, "de-AT"],
  [{ LANG: "de_DE.UTF-8", LANGUAGE: "fr_CA:fr:en" }, "fr-CA"],
  [{ LANG: "sr_RS@latin" }, "sr-Latn-RS"],
  [{ LANG: "C.UTF-8", LANGUAGE: "fr" }, "en"],
  [{ LC_ALL: "", LANG: "eo" }, "eo"],
  [{}, "en"],
])("%j is the language %s", (env, expected) => {
  expect(systemLocale(env)).toBe(expected);
});

test("a relative folder for settings is ignored, as the standard asks", () => {
  expect(desktopFolders("App", { XDG_CONFIG_HOME: "/c" }).userData).toBe("/c/App");
  // The fallback lies below the home folder, which differs by machine, so a pattern is matched.
  expect(desktopFolders("App", { XDG_CONFIG_HOME: "c" }).userData).toMatch(/^\/.*\/\.config\/App$/);
});
