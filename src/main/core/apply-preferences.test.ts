/*
 * Checks which effects follow from a change of preferences, and in which order. Each effect is
 * replaced by a function that writes a line to a shared list, so a whole run can be compared as
 * text. The last test instead works on a real store and follows the zoom from step to step.
 */
import { expect, test } from "vitest";
import type { UpdateMessage } from "../../bridge/updates.ts";
import type { DesktopWindow } from "../../desktop/desktop.ts";
import {
  defaultPreferences,
  type PreferenceKey,
  type Preferences,
} from "../../shared/settings/preferences.ts";
import { currentLocale } from "../../shared/texts/translate.ts";
import { applyLocale, applyPreferences, type PreferenceEffects, stepZoom } from "./apply-preferences.ts";
import { openTestStore } from "./store/testing/open-test-store.ts";

async function effectsOf(changes: Partial<Preferences>, changed?: readonly PreferenceKey[]) {
  const done: unknown[] = [];
  const note =
    (name: string) =>
    (...values: readonly unknown[]) =>
      void done.push([name, ...values].join(" "));
  // The same window is the quick one and a member of `all`, so it notes both its zoom and its
  // title.
  const window = { setZoom: note("zoom"), setTitle: note("title") } as unknown as DesktopWindow;
  const effects: PreferenceEffects = {
    prefs: () => ({ ...defaultPreferences, ...changes }),
    desktop: { setTheme: note("theme"), facts: { locale: "en-GB" } as never },
    windows: { all: new Set([window]), quick: window, refreshQuickWindowBackground: note("background") },
    system: { apply: async (keys) => note("system")(keys ?? "all"), refreshLocale: note("tray") },
    // Noting the current language shows whether it was changed before the menu was built: "menu
    // de" needs that order.
    installMenu: () => note("menu")(currentLocale()),
    archiveOldTasks: note("archive"),
    recheckApprovals: note("approvals"),
  };
  await applyPreferences(effects, changed);
  // The language is shared by the whole module, so it goes back to English here, or the German
  // case would change what later tests see.
  await applyLocale("en", "en");
  return done;
}

test.each<[Partial<Preferences>, readonly string[]]>([
  [{ theme: "dark" }, ["theme dark", "background", "system theme"]],
  [{ uiZoom: 120 }, ["zoom 1.2", "system uiZoom"]],
  [{ autoArchiveDays: 30 }, ["archive 30", "system autoArchiveDays"]],
  [{ orvaneIgnorePatterns: [] }, ["approvals", "system orvaneIgnorePatterns"]],
  [{ shortcuts: {} }, ["system shortcuts", "menu en"]],
  [
    { locale: "de", shortcuts: {} },
    ["system locale,shortcuts", expect.stringContaining("title Tavrino — "), "tray", "menu de", "approvals"],
  ],
])("a change of %j does just what follows from it", async (changes, expected) => {
  // Equality covers the order and also rules out further effects. "system" precedes "menu" because
  // the system's part is started first.
  expect(await effectsOf(changes, Object.keys(changes) as PreferenceKey[])).toEqual(expected);
});

test("at the start all of them apply, and nothing that is for changes alone", async () => {
  // No keys are passed, which stands for start-up.
  const done = await effectsOf({});
  expect(done).toEqual(expect.arrayContaining(["theme system", "zoom 1", "system all", "menu en"]));
  // Archiving and deciding approvals again need a named key, so neither may appear here.
  expect(done).not.toEqual(expect.arrayContaining([expect.stringMatching(/archive|approvals/)]));
});

test("zooming stops at its limits, and windows hear of it", async () => {
  const settings = await openTestStore();
  const told: UpdateMessage[] = [];
  const zooms: number[] = [];
  // From 100 the sixth "in" stays at 150. After the reset, the third "out" goes from 80 to 75 and
  // not to 70.
  for (const step of ["in", "in", "in", "in", "in", "in", "reset", "out", "out", "out"] as const) {
    await stepZoom(settings, (message) => told.push(message), step);
    zooms.push(settings.prefs().uiZoom);
  }
  expect(zooms).toEqual([110, 120, 130, 140, 150, 150, 100, 90, 80, 75]);
  expect(told[0]).toEqual({ type: "command", name: "prefs-changed" });
});
