/*
 * Turns the current document into short text lines that a model can read, and ties each numbered
 * line to its element through an attribute. One loop goes through the matching elements, drops
 * those that are too far away, invisible or already covered by a listed element, and sends the
 * rest either to a landmark line or to a numbered line. The list of numbered elements is the
 * shared state: it gives the refs, the count and the limit. Only after everything is measured are
 * old refs removed and new ones written, so refs from an earlier snapshot no longer hold.
 */
import type { PageHelpers } from "./page-helpers.ts";

export interface PageSnapshot {
  readonly url: string;
  readonly title: string;
  /** One line for each heading and element. */
  readonly text: string;
  /**
   * Numbered elements only; headings, alerts, dialogs and frames add lines without adding to it.
   */
  readonly count: number;
  /**
   * True only if a further element needed a number after the limit was used up: with a limit of 2,
   * two elements leave it false and a third sets it.
   */
  readonly truncated: boolean;
  readonly captcha: boolean;
  readonly scroll: { readonly y: number; readonly height: number; readonly viewport: number };
}

/**
 * Lists the page's headings and interactive elements, and numbers the latter with refs. Runs in the page as
 * text: it may use nothing from outside but its arguments.
 */
export function takeSnapshot(
  page: PageHelpers,
  { full, limit }: { readonly full: boolean; readonly limit: number },
): PageSnapshot {
  const { attribute, clip, tag, renderedText } = page;
  const { refAttribute, interactiveSelector, controlSelector } = page.tables;
  const windowHeight = window.innerHeight;

  /** Returns undefined for an element to number, and the empty text for one that gets no line. */
  const landmarkLine = (element: Element): string | undefined => {
    // The order decides: a clickable heading becomes a "#" line and gets no ref. Landmarks are not
    // put in the seen set, so a link inside such a heading is still numbered by itself.
    const role = attribute(element, "role");
    if (/^h[123]$/.test(tag(element)) || role === "heading") return `# ${clip(renderedText(element), 120)}`;
    if (role === "alert") {
      const text = clip(renderedText(element), 200);
      return text && `! uyarı: ${text}`;
    }
    if (role === "dialog" || tag(element) === "dialog") return `[pencere] ${clip(page.label(element), 120)}`;
    if (!(element instanceof HTMLIFrameElement)) return undefined;
    // Comes before the size test, so that even a small visible CAPTCHA frame is reported.
    if (page.isCaptcha(element)) return "[CAPTCHA] doğrulama kutusu (ajan tıklayamaz)";
    const { width, height } = page.box(element);
    return width > 80 && height > 60
      ? `[iframe] ${clip(element.title || element.name || element.src, 100)}`
      : "";
  };

  const content = (element: Element): string => {
    if (element instanceof HTMLAnchorElement) {
      // The href property is empty for an anchor without an address, while the line shows the
      // attribute as the page wrote it.
      const isLink = element.href !== "" && !element.href.startsWith("javascript:");
      return isLink ? ` → ${clip(attribute(element, "href"), 80)}` : "";
    }
    if (element instanceof HTMLSelectElement) {
      const chosen = clip(element.selectedOptions[0]?.text ?? "", 50);
      const options = [...element.options].slice(0, 15).map(({ text }) => clip(text, 30));
      // For a select with a secret only the chosen option is left out; the first 15 options are
      // still listed.
      return `${page.holdsSecret(element) ? "" : ` seçili="${chosen}"`} seçenekler=[${options.join(" | ")}]`;
    }
    if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) return "";
    if (["checkbox", "radio", "button", "submit"].includes(element.type)) return "";
    // A password field gives this fixed text whatever it holds, so its value can't reach the
    // snapshot.
    if (element.type === "password") return " (şifre alanı)";
    return element.value && !page.holdsSecret(element) ? ` değer="${clip(element.value, 60)}"` : "";
  };

  const elementLine = (element: Element, ref: string, { top, bottom }: DOMRect): string => {
    const expanded = attribute(element, "aria-expanded");
    const parts = [
      `[${ref}] ${page.role(element)} "${clip(page.label(element), 90)}"`,
      content(element),
      page.isChecked(element) && " (işaretli)",
      page.isDisabled(element) && " (devre dışı)",
      expanded && ` (açık=${clip(expanded, 20)})`,
      page.isCaptcha(element) && " [CAPTCHA — ajan tıklayamaz]",
      (top > windowHeight || bottom < 0) && " (görünür alanın dışında)",
    ];
    // Parts that don't apply are false, null or empty, and drop out here.
    return parts.filter(Boolean).join("");
  };

  // Called through the prototype because a form's own "matches" can be hidden by a field of that
  // name.
  const isControl = (element: Element) => Element.prototype.matches.call(element, controlSelector);
  /** What lies inside a listed element is reached through that one, but not a row's buttons through the row. */
  const isPartOfListed = (element: Element): boolean => {
    // Form fields keep their own line even inside a listed element, since they must be filled in
    // through their own ref.
    if (["input", "select", "textarea"].includes(tag(element))) return false;
    const parent = page.parentOf(element);
    const outer = parent && page.closest(parent, interactiveSelector);
    // A span with tabindex inside a listed button is left out, but a button inside a clickable row
    // stays, as the row matches only the wider selector. This needs the outer element to be
    // visited first.
    return outer !== null && seen.has(outer) && (isControl(outer) || !isControl(element));
  };

  const landmarks = 'h1, h2, h3, [role="heading"], [role="alert"], [role="dialog"], dialog[open], iframe';
  const lines: string[] = [];
  const seen = new Set<Element>();
  const numbered: Element[] = [];
  let truncated = false;
  for (const element of page.findAll(`${interactiveSelector}, ${landmarks}`)) {
    const box = page.box(element);
    // With a window 800 pixels high, this skips what ends above -400 or starts below 1600, unless
    // the full page is wanted.
    if (!full && (box.bottom < -windowHeight / 2 || box.top > 2 * windowHeight)) continue;
    if (!page.isVisible(element, box)) continue;
    if (isPartOfListed(element)) continue;
    const landmark = landmarkLine(element);
    if (landmark !== undefined) {
      if (landmark) lines.push(landmark);
      continue;
    }
    // Tested only for an element about to be numbered. Stopping here also leaves out any landmarks
    // further on.
    truncated = numbered.length >= limit;
    if (truncated) break;
    seen.add(element);
    numbered.push(element);
    lines.push(elementLine(element, `e${numbered.length}`, box));
  }

  const snapshot = {
    url: location.href.slice(0, 2_000),
    title: clip(document.title, 500),
    text: lines.join("\n"),
    count: numbered.length,
    truncated,
    captcha: page.hasCaptcha(),
    scroll: {
      y: Math.round(window.scrollY),
      height: Math.round((document.scrollingElement ?? document.documentElement)?.scrollHeight ?? 0),
      viewport: windowHeight,
    },
  };
  // Last, because a change of the document between two measurements makes the browser lay it out anew.
  const { removeAttribute, setAttribute } = Element.prototype;
  // Without this, an element that is no longer listed could keep "e3" while another one receives
  // it.
  for (const root of page.roots())
    for (const element of root.querySelectorAll(`[${refAttribute}]`))
      removeAttribute.call(element, refAttribute);
  // The index starts at 0, so adding 1 gives the same refs as the lines above, which used the
  // length after the push.
  for (const [index, element] of numbered.entries())
    setAttribute.call(element, refAttribute, `e${index + 1}`);
  return snapshot;
}
