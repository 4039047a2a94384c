import type { Point } from "../../../../desktop/web-pages.ts";
import type { FieldNames } from "../sensitive-fields.ts";
import type { PageHelpers } from "./page-helpers.ts";

// The functions of this file run in the page as text: they may use nothing from outside but their arguments.

export type ElementLocation = { readonly ref: string } | Point;

export interface PageElementInfo extends FieldNames, Point {
  readonly tag: string;
  readonly captcha: boolean;
  readonly editable: boolean;
  readonly disabled: boolean;
  /** Role and label. */
  readonly description: string;
  /** What would take a click in its place, when no point of the element is on top. */
  readonly coveredBy?: string;
  /** Nothing that can be closed covers it. As code editors do, the cover may only draw what the field holds. */
  readonly isDrawnOver?: boolean;
}

export function findElement(page: PageHelpers, location: ElementLocation): PageElementInfo | null {
  const element = "ref" in location ? page.byRef(location.ref) : page.elementAt(location.x, location.y);
  if (!element) return null;
  const { prototype } = Element;

  /** A link that wraps has several boxes, and the centre of them all may lie outside each. */
  const findPoint = (): Point & Pick<PageElementInfo, "coveredBy" | "isDrawnOver"> => {
    prototype.scrollIntoView.call(element, { block: "center", inline: "center", behavior: "instant" });
    const takesClick = (hit: Element | null) => {
      const label = hit && (page.closest(hit, "label") as HTMLLabelElement | null);
      return page.contains(element, hit) || label?.control === element;
    };
    const fractions = [0.5, 0.25, 0.75, 0.05, 0.95];
    for (const box of [...prototype.getClientRects.call(element)].slice(0, 20)) {
      const [left, right] = [Math.max(box.left, 0), Math.min(box.right, window.innerWidth)];
      const [top, bottom] = [Math.max(box.top, 0), Math.min(box.bottom, window.innerHeight)];
      for (const down of fractions) {
        for (const across of fractions) {
          const point = page.toScreen(left + (right - left) * across, top + (bottom - top) * down);
          if (takesClick(page.elementAt(point.x, point.y))) return point;
        }
      }
    }
    const { left, top, width, height } = page.box(element);
    const centre = page.toScreen(left + width / 2, top + height / 2);
    const cover = width > 0 && height > 0 ? page.elementAt(centre.x, centre.y) : null;
    const layers: Element[] = [];
    for (let layer = cover; layer && !page.contains(layer, element); layer = page.parentOf(layer))
      layers.push(layer);
    const isOther = (layer: Element) =>
      prototype.matches.call(layer, `${page.tables.interactiveSelector}, dialog, [role*="dialog"]`) ||
      getComputedStyle(layer).position === "fixed";
    return {
      ...centre,
      coveredBy: cover ? page.describe(cover) : "",
      isDrawnOver: cover !== null && !layers.some(isOther),
    };
  };

  const field = page.fieldAround(element);
  const isValueInput =
    field instanceof HTMLInputElement &&
    !/^(?:button|submit|reset|image|checkbox|radio|file)$/.test(field.type);
  return {
    ...("ref" in location ? findPoint() : location),
    ...page.fieldInfo(field),
    captcha: page.isCaptcha(element) || page.isCaptcha(field),
    editable: page.tag(field) === "textarea" || isValueInput || page.isEditable(field),
    disabled: page.isDisabled(field),
    description: page.describe(field),
  };
}

export type FocusedFieldInfo =
  | { readonly kind: "none" | "unreadable-frame"; readonly captcha: boolean }
  | ({ readonly kind: "field"; readonly captcha: boolean; readonly isReadOnly: boolean } & FieldNames);

/** Follows the focus through open shadow roots and frames of the same origin. */
export function findFocusedField(page: PageHelpers): FocusedFieldInfo {
  let captcha = false;
  let element = document.activeElement;
  let depth = 0;
  while (element) {
    captcha ||= page.isCaptcha(element);
    const tag = page.tag(element);
    if (["iframe", "frame", "object", "embed"].includes(tag)) {
      const inner = ++depth > 5 ? undefined : (element as HTMLIFrameElement).contentDocument?.activeElement;
      if (!inner) return { kind: "unreadable-frame", captcha };
      element = inner;
    } else if (tag !== "form" && element.shadowRoot?.activeElement)
      element = element.shadowRoot.activeElement;
    else break;
  }
  if (!element) return { kind: "none", captcha };
  const isPageItself = ["body", "html"].includes(page.tag(element)) && !page.isEditable(element);
  const isReadOnly = (element as HTMLInputElement).readOnly === true;
  return isPageItself
    ? { kind: "none", captcha }
    : { kind: "field", captcha, isReadOnly, ...page.fieldInfo(page.fieldAround(element)) };
}
