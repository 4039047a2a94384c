import type { Point } from "../../../../desktop/web-pages.ts";
import type { PageHelpers } from "./page-helpers.ts";

// The functions of this file run in the page as text: they may use nothing from outside but their arguments.

export function selectOption(
  page: PageHelpers,
  { ref, option }: { readonly ref: string; readonly option: string },
): { readonly text: string } | { readonly error: string } {
  const select = page.byRef(ref);
  if (!(select instanceof HTMLSelectElement)) return { error: "Bu öğe bir açılır liste değil." };
  const wanted = page.fold(option.trim());
  const options = [...select.options];
  // Of several equal ones, such as a disabled heading and its first option, the usable one.
  const find = (matches: (option: HTMLOptionElement) => boolean) =>
    options.find((each) => matches(each) && !page.isDisabled(each)) ?? options.find(matches);
  const match =
    find(({ text }) => page.fold(text.trim()) === wanted) ??
    find(({ value }) => page.fold(value) === wanted) ??
    find(({ text }) => page.fold(text).includes(wanted));
  if (!match) {
    const texts = options.slice(0, 30).map(({ text }) => page.clip(text, 200));
    return { error: `Seçenek bulunamadı. Mevcut seçenekler: ${texts.join(" | ")}` };
  }
  if (page.isDisabled(match))
    return { error: `"${page.clip(match.text, 300)}" seçeneği devre dışı; seçilemez.` };
  // By index, because several options may have the same value.
  select.selectedIndex = match.index;
  for (const type of ["input", "change"]) select.dispatchEvent(new Event(type, { bubbles: true }));
  return { text: page.clip(match.text, 300) };
}

/** For an input that takes no text, such as a date. Returns false, and changes nothing, for an invalid value. */
export function setValue(
  page: PageHelpers,
  { ref, value }: { readonly ref: string; readonly value: string },
): boolean {
  const input = page.byRef(ref);
  if (!(input instanceof HTMLInputElement) || input.readOnly) return false;
  const former = input.value;
  input.value = value;
  // The browser replaces an invalid value by an empty or a default one, and drops zero seconds.
  const normal = (text: string) =>
    text
      .toLowerCase()
      .replace(" ", "t")
      .replace(/(:\d\d):00$/, "$1");
  if (normal(input.value) !== normal(value)) {
    input.value = former;
    return false;
  }
  for (const type of ["input", "change"]) input.dispatchEvent(new Event(type, { bubbles: true }));
  return true;
}

export interface PageScrollResult {
  /** Vertically. */
  readonly moved: number;
  readonly y: number;
  readonly height: number;
}

/** Scrolls the nearest scrollable element at the point, or else the page. */
export function scrollAtPoint(
  page: PageHelpers,
  { x, y, dx, dy }: Point & { readonly dx: number; readonly dy: number },
): PageScrollResult {
  const canScroll = (element: Element) => {
    const { overflowX, overflowY } = getComputedStyle(element);
    const allows = (overflow: string) => ["auto", "scroll", "overlay"].includes(overflow);
    // Only along the wanted axis, or a wide code block at the point would keep the page from scrolling down.
    return dy === 0
      ? element.scrollWidth > element.clientWidth + 2 && allows(overflowX)
      : element.scrollHeight > element.clientHeight + 2 && allows(overflowY);
  };
  const isInsideBody = (element: Element) =>
    element !== document.body && element !== document.documentElement;
  let found = page.elementAt(x, y);
  while (found && isInsideBody(found) && !canScroll(found)) found = page.parentOf(found);
  const target =
    found && isInsideBody(found) ? found : (document.scrollingElement ?? document.documentElement);
  const before = target.scrollTop;
  target.scrollBy({ left: dx, top: dy, behavior: "instant" });
  const { scrollTop, scrollHeight } = target;
  return {
    moved: Math.round(scrollTop - before),
    y: Math.round(scrollTop),
    height: Math.round(scrollHeight),
  };
}

export interface ReadTextResult {
  readonly text: string;
  /** Of the whole text. */
  readonly length: number;
}

export function readText(
  page: PageHelpers,
  { ref, max }: { readonly ref: string | undefined; readonly max: number },
): ReadTextResult | null {
  const root = ref
    ? page.byRef(ref)
    : ([...page.findAll('main, [role="main"], article')][0] ?? document.body ?? document.documentElement);
  if (!root) return null;
  const rendered = root instanceof HTMLElement ? page.renderedText(root) : (root.textContent ?? "");
  const text = rendered.replace(/\n{3,}/g, "\n\n").trim();
  return { text: text.slice(0, max).replace(/[\ud800-\udbff]$/, ""), length: text.length };
}

/** Selects the content of a field, so that Backspace empties it. */
export function selectContent(page: PageHelpers, ref: string): void {
  const element = page.byRef(ref);
  if (!(element instanceof HTMLElement)) return;
  element.focus();
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select();
  else if (page.isEditable(element)) getSelection()?.selectAllChildren(element);
}

/**
 * A click puts the caret where the pointer is, which may be in the middle of a word. What the page has selected
 * stays selected: that is the part which is to be typed, such as the month of a date.
 */
export function moveCaretToEnd(page: PageHelpers, ref: string): void {
  const element = page.byRef(ref);
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  if (!element || !focused || !page.contains(element, focused)) return;
  const hasSelection =
    focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement
      ? focused.selectionStart !== focused.selectionEnd
      : getSelection()?.isCollapsed === false;
  if (!hasSelection) getSelection()?.modify("move", "forward", "documentboundary");
}

/**
 * Focuses a covered field without a click, which could reach another field's list. Returns false if only a click
 * helps: some editors have a read-only field where they look for the real one.
 */
export function focusField(page: PageHelpers, ref: string): boolean {
  // Whatever has the focus afterwards has it from now.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  const element = page.byRef(ref);
  if (!(element instanceof HTMLElement) || element.matches(":read-only")) return false;
  element.focus();
  return true;
}

/** Returns undefined for a field that has gone, and for one whose content is for the person's eyes only. */
export function readField(
  page: PageHelpers,
  { ref, isDrawnOver }: { readonly ref: string; readonly isDrawnOver: boolean },
): string | undefined {
  const element = page.byRef(ref);
  const field = element && page.fieldAround(element);
  if (!field || page.holdsSecret(field)) return undefined;
  if (isDrawnOver && !(field instanceof HTMLInputElement)) {
    const { left, top, width, height } = page.box(field);
    const centre = page.toScreen(left + width / 2, top + height / 2);
    let drawing = page.elementAt(centre.x, centre.y);
    for (let outer = drawing; outer && !page.contains(outer, field); outer = page.parentOf(outer))
      drawing = outer;
    // What lies directly in the body, such as an open list, belongs to no editor.
    if (drawing && !page.contains(drawing, field) && drawing.parentElement !== document.body)
      return page.renderedText(drawing);
  }
  if (field instanceof HTMLSelectElement) return field.selectedOptions[0]?.text ?? "";
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) return field.value;
  return page.renderedText(field);
}

export const hasCaptcha = (page: PageHelpers): boolean => page.hasCaptcha();

export const showsText = (page: PageHelpers, text: string): boolean =>
  page.fold(page.renderedText(document.body)).includes(page.fold(text));
