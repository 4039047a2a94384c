/*
 * Checks how a text is found for a key, a language and a system, and how the current language
 * changes. `translate` reads the language and system that its module holds, whereas `textFor` is
 * given both, so the system cases give the same result on whichever machine runs them.
 */
import { afterEach, expect, test } from "vitest";
import {
  applyLocaleChoice,
  currentLocale,
  onLocaleChange,
  setLocale,
  textFor,
  translate,
} from "./translate.ts";

// The current language is module state that outlives a test, and the expected texts here are
// English.
afterEach(() => setLocale("en"));

test("keys and arguments are checked when the code is compiled", () => {
  // @ts-expect-error: there is no such text, so that the key itself is shown.
  expect(translate("core.nowhere")).toBe("core.nowhere");
  // @ts-expect-error: the argument is missing.
  expect(translate("core.allowances.countMillion")).toBe("{value}M");
  // @ts-expect-error: the argument has another name.
  expect(translate("core.allowances.countMillion", { count: 5 })).toBe("{value}M");
  expect(translate("core.allowances.countMillion", { value: 5 })).toBe("5M");

  // A key that is put together from a value takes what any of its texts takes.
  const unit = ["unitRequests", "usageRequests"] as const;
  // The union of both keys takes the arguments of both texts: the first uses only `count`, the
  // second only `used` and `limit`.
  const read = (name: (typeof unit)[number]) =>
    translate(`core.allowances.${name}`, { count: 5, used: 1, limit: 2 });
  expect(unit.map(read)).toEqual(["5 requests", "1 / 2 requests"]);
});

test("Windows has its own words, and only macOS shows the symbols of its keys", () => {
  const read = (key: string, platform: NodeJS.Platform) => textFor(key, undefined, "en", platform);
  expect(read("wb.app.moveToTrash", "win32")).toBe("Move to Recycle Bin");
  expect(read("wb.app.moveToTrash", "linux")).toBe("Move to Trash");
  expect(read("settings.projects.actionsDesc", "darwin")).toContain("(⌘K)");
  expect(read("settings.projects.actionsDesc", "linux")).toContain("(Ctrl+K)");
});

test("of two choices the later one holds, and listeners hear of each change once", async () => {
  const heard: string[] = [];
  const stop = onLocaleChange((locale) => heard.push(locale));
  // Both calls take their number before either has loaded its catalogue, so the first finds a
  // later number after its wait and doesn't switch.
  await Promise.all([applyLocaleChoice("tr"), applyLocaleChoice("system", ["de-AT"])]);
  // German is current already, so this emits nothing.
  await applyLocaleChoice("de");
  expect(currentLocale()).toBe("de");
  stop();
  setLocale("en");
  expect(heard).toEqual(["de"]);
});

test("Linux has its own words where the general ones speak of a Mac", () => {
  const reveal = (platform: "linux" | "darwin") =>
    textFor("wb.common.revealInFinder", undefined, "en", platform);
  expect([reveal("linux"), reveal("darwin")]).toEqual(["Show in file manager", "Reveal in Finder"]);
});
