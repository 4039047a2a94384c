import type { HelperElement } from "./helper-records.ts";

/** The beginnings of macOS bundle ids. */
export const chromiumBundles = [
  "dev.vespin.core",
  "com.google.chrome",
  "org.chromium",
  "com.brave.browser",
  "com.microsoft.edgemac",
  "company.thebrowser",
  "com.vivaldi",
  "com.operasoftware",
];
export const chromiumPrograms = ["msedge", "chrome", "chromium", "brave", "vivaldi", "vivaldi-bin", "opera"];
export const firefoxPrograms = ["firefox", "firefox-bin", "firefox-esr"];

export function isWebBrowser(bundleId: string): boolean {
  const id = bundleId.toLowerCase();
  const bundles = [...chromiumBundles, "com.apple.safari", "org.mozilla.firefox"];
  return (
    bundles.some((bundle) => id.startsWith(bundle)) || [...chromiumPrograms, ...firefoxPrograms].includes(id)
  );
}

/** The element is a browser's address bar that has the keyboard and holds a web address. */
export const showsTypedAddress = ({ focused, role, label = "", value }: HelperElement): boolean =>
  focused === true &&
  /TextField|ComboBox/.test(role) &&
  /address|adres|search bar|arama çubu/i.test(label) &&
  /^(?:https?:\/\/)?[\w-]+(?:\.[\w-]+)+(?::\d+)?(?:\/\S*)?$/i.test(String(value ?? "").trim());
