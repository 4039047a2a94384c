/*
 * Builds the object through which page scripts find, name and judge elements, also inside open
 * shadow roots. Tree helpers such as parentOf and childNodesOf follow what is displayed, and
 * closest, contains, findAll and renderedText build on them. Naming and secrecy depend on each
 * other: label asks holdsSecret before it uses content, and holdsSecret takes names from the
 * attributes and labels alone. The list of roots and the label texts are kept once read, so one
 * helpers object describes the page as it was at that time.
 */
import type { Period } from "../hand-overs.ts";
import type { sensitiveFieldKind } from "../sensitive-fields.ts";
import type { pageTables } from "./page-tables.ts";
import type { TypingRecord } from "./typed-fields.ts";

/**
 * Derived from the returned object, so a helper added there is known to the scripts' types at
 * once.
 */
export type PageHelpers = ReturnType<typeof createPageHelpers>;

/** What the page scripts share. Runs in the page as text: it may use nothing from outside but its arguments. */
export function createPageHelpers(
  tables: typeof pageTables,
  sensitiveKindOf: typeof sensitiveFieldKind,
  handOvers: readonly Period[],
) {
  // A form's fields hide its own properties: with a field named "id", `form.id` is that field.
  const { prototype } = Element;
  // A missing attribute gives an empty string, so callers need no test for null.
  const attribute = (element: Element, name: string) => prototype.getAttribute.call(element, name) ?? "";
  const box = (element: Element) => prototype.getBoundingClientRect.call(element);
  // A form may have a field named "localName", so its tag is a constant.
  const tag = (element: Element) => (element instanceof HTMLFormElement ? "form" : element.localName);

  // Web components keep their content in shadow roots, where the document's own functions find nothing.
  type Root = Document | ShadowRoot;
  // Reads the getter of the prototype with the element as receiver, so a form field named
  // "shadowRoot" can't get in the way. A closed root gives null.
  const shadowOf = (element: Element): ShadowRoot | null => Reflect.get(prototype, "shadowRoot", element);
  // Looking at each element of a long page takes long, and elements with these names can't have a shadow root.
  const possibleHosts =
    ":not(a, b, br, button, code, em, form, g, i, img, input, label, li, ol, option, path, pre, select, strong, svg, table, tbody, td, th, tr, ul)";
  // Undefined until roots has run. The shortcuts below ask for a length of exactly 1, because
  // undefined does not yet prove that the page has no shadow roots.
  let knownRoots: Root[] | undefined;
  const roots = (): readonly Root[] => {
    if (knownRoots) return knownRoots;
    knownRoots = [document];
    // The loop also reaches roots that are pushed while it runs, which is how components inside
    // components are found.
    for (const root of knownRoots) {
      for (const element of root.querySelectorAll(possibleHosts)) {
        const shadow = shadowOf(element);
        if (shadow) knownRoots.push(shadow);
      }
    }
    return knownRoots;
  };
  /** As one sees it: an element that a component was given lies where the component shows it. */
  const parentOf = (element: Element): Element | null => {
    // The slot comes before the parent, as an element given to a component has both.
    const parent: Element | null =
      Reflect.get(prototype, "assignedSlot", element) ??
      Reflect.get(Node.prototype, "parentElement", element);
    const root = parent ?? Node.prototype.getRootNode.call(element);
    // A top-level element of a shadow root has no parent element; its way up continues at the
    // host.
    return root instanceof ShadowRoot ? root.host : parent;
  };
  const childNodesOf = (element: Element): readonly Node[] => {
    const given = element instanceof HTMLSlotElement ? element.assignedNodes() : [];
    // A slot that was given nothing shows its own children. A host shows those of its shadow root,
    // and what it was given turns up at the slots.
    return given.length > 0
      ? given
      : [...Reflect.get(Node.prototype, "childNodes", shadowOf(element) ?? element)];
  };
  const closest = (element: Element, selector: string): Element | null => {
    // With the document as the only root, the browser's own function gives the same answer faster.
    if (knownRoots?.length === 1) return prototype.closest.call(element, selector);
    let found: Element | null = element;
    while (found && !prototype.matches.call(found, selector)) found = parentOf(found);
    return found;
  };
  // An element contains itself, and null is contained in nothing.
  const contains = (outer: Element, inner: Element | null): boolean => {
    let found = inner;
    while (found && found !== outer) found = parentOf(found);
    return found !== null;
  };
  /** In the order in which one sees them. */
  const findAll = (selector: string): Iterable<Element> => {
    // Without shadow roots, document order will do. Otherwise visit walks the displayed tree,
    // since results from each root in turn would lose the order on the screen.
    if (roots().length === 1) return document.querySelectorAll(selector);
    const found: Element[] = [];
    const visit = (node: Node) => {
      if (!(node instanceof Element)) return;
      if (prototype.matches.call(node, selector)) found.push(node);
      for (const child of childNodesOf(node)) visit(child);
    };
    visit(document.documentElement);
    return found;
  };

  const isInComponent = (element: Element) =>
    element instanceof HTMLSlotElement || shadowOf(element) !== null;
  const holdsComponent = (element: Element): boolean =>
    isInComponent(element) ||
    [...prototype.querySelectorAll.call(element, possibleHosts)].some(isInComponent);
  const renderedText = (element: Element): string => {
    if (!(element instanceof HTMLElement)) return "";
    // The browser's innerText does not enter shadow roots, so it serves only where no component is
    // inside.
    if (knownRoots?.length === 1 || !holdsComponent(element))
      return Reflect.get(HTMLElement.prototype, "innerText", element);
    const parts = childNodesOf(element).map((node) => {
      if (node instanceof Text) return node.data.replace(/\s+/g, " ");
      if (!(node instanceof Element)) return "";
      const { display, visibility } = getComputedStyle(node);
      if (display === "none" || visibility === "hidden") return "";
      // Inline content joins its neighbours, while anything else gets a line break on both sides.
      // Blocks A and B thus yield four breaks, which the last replace reduces to three: before,
      // between and after.
      return /^(?:inline|contents)/.test(display) ? renderedText(node) : `\n${renderedText(node)}\n`;
    });
    return parts.join("").replace(/\s*\n\s*/g, "\n");
  };
  // Text that is not rendered still helps to name an element, as does that of an SVG, for which
  // renderedText is empty.
  const text = (element: Element): string =>
    renderedText(element).trim() || Reflect.get(Node.prototype, "textContent", element) || "";
  // Compared with true because a form field of that name would put an element here.
  const isEditable = (element: Element) =>
    element instanceof HTMLElement && element.isContentEditable === true;
  const isTextField = (element: Element) =>
    element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  const typeOf = (element: Element) => (element instanceof HTMLInputElement ? element.type : "");

  // The ellipsis counts towards the limit: "abcdefgh" with a limit of 5 becomes "abcd…". Half a
  // surrogate pair left by the cut is dropped.
  const clip = (value: string, limit: number) => {
    const plain = value.replace(/\s+/g, " ").trim();
    return plain.length > limit ? `${plain.slice(0, limit - 1).replace(/[\ud800-\udbff]$/, "")}…` : plain;
  };

  /** For comparing without regard to case. In Turkish, "I" and "ı", and "İ" and "i" are pairs. */
  const fold = (value: string) =>
    value
      .toLowerCase()
      .replace(/\u0307/g, "")
      .replace(/ı/g, "i");

  // A caller that has measured the element can pass its box and save a second measurement.
  const isVisible = (element: Element, { width, height } = box(element)) => {
    if (width < 1 || height < 1) return false;
    const { visibility, display, opacity } = getComputedStyle(element);
    // Many sites lay a transparent check box over one that they draw themselves.
    const isDrawnByPage = ["checkbox", "radio", "file"].includes(typeOf(element));
    return visibility !== "hidden" && display !== "none" && (isDrawnByPage || Number(opacity) > 0.05);
  };

  // Input and screenshots use screen coordinates, which differ on a phone page that is zoomed out to fit.
  const view = () => window.visualViewport ?? { scale: 1, offsetLeft: 0, offsetTop: 0 };
  // With a scale of 2 and an offset of 100, x = 300 becomes (300 - 100) * 2 = 400. The function
  // elementAt reverses this: 400 / 2 + 100 = 300.
  const toScreen = (x: number, y: number) => {
    const { scale, offsetLeft, offsetTop } = view();
    return { x: Math.round((x - offsetLeft) * scale), y: Math.round((y - offsetTop) * scale) };
  };
  const elementAt = (x: number, y: number) => {
    const { scale, offsetLeft, offsetTop } = view();
    let found: Element | null = null;
    let root: Root | null = document;
    while (root) {
      const inner: Element | null = root.elementFromPoint(x / scale + offsetLeft, y / scale + offsetTop);
      // A root may answer with nothing or with the host again; the element found so far is then
      // the innermost.
      if (!inner || inner === found) break;
      found = inner;
      root = shadowOf(inner);
    }
    return found;
  };
  const byRef = (ref: string): Element | null => {
    // Escaped, so that a quote in a ref can't end the selector early.
    const selector = `[${tables.refAttribute}="${CSS.escape(ref)}"]`;
    // The document is tried first, which spares most lookups the search for shadow roots.
    const inDocument = document.querySelector(selector);
    return (
      inDocument ??
      roots().reduce<Element | null>((found, root) => found ?? root.querySelector(selector), null)
    );
  };

  const frameAddress = (element: Element) =>
    element instanceof HTMLIFrameElement ? element.src.toLowerCase() : "";
  const isInvisibleWidget = (element: Element) =>
    closest(element, ".grecaptcha-badge") !== null || frameAddress(element).includes("size=invisible");
  const isCaptcha = (element: Element): boolean => {
    const address = frameAddress(element);
    const isMarked = address !== "" && tables.captchaFrameMarkers.some((marker) => address.includes(marker));
    // Being inside a marked container is enough, so a plain element of the widget counts as well.
    return (isMarked || closest(element, tables.captchaSelector) !== null) && !isInvisibleWidget(element);
  };
  const hasCaptcha = (): boolean => {
    // The title is folded but the table's entries are not, so these must be written in folded
    // form.
    const title = fold(document.title);
    const isWidget = (element: Element) => {
      const { width, height } = box(element);
      // The minimum size keeps small leftovers of a widget from counting as a captcha.
      return width >= 40 && height >= 30 && isVisible(element) && !isInvisibleWidget(element);
    };
    return (
      tables.botCheckTitles.some((start) => title.startsWith(start)) ||
      [...findAll("iframe")].some((frame) => isVisible(frame) && isCaptcha(frame)) ||
      [...findAll(tables.captchaSelector)].some(isWidget)
    );
  };

  /** One pass over the document's labels; `element.labels` would make one for each element. */
  const labelsByRoot = new Map<Node, Map<Element, string>>();
  // Kept for each root, because a label belongs to a control in its own tree.
  const labelText = (element: Element, root: Root) => {
    let texts = labelsByRoot.get(root);
    if (!texts) {
      texts = new Map();
      labelsByRoot.set(root, texts);
      for (const label of root.querySelectorAll("label")) {
        const { control } = label;
        // Several labels of one control are joined in document order.
        if (control) texts.set(control, `${texts.get(control) ?? ""} ${renderedText(label)}`);
      }
    }
    return texts.get(element) ?? "";
  };
  /** What the page calls the element, apart from what it holds. */
  const givenName = (element: Element) => {
    const root = Node.prototype.getRootNode.call(element) as Root;
    const ids = attribute(element, "aria-labelledby").split(/\s+/).filter(Boolean);
    // Ids count within one root, so they are looked up in the element's own and not in the
    // document.
    const labelledBy = ids.flatMap((id) => root.getElementById(id) ?? []).map(renderedText);
    const names = [attribute(element, "aria-label"), labelledBy.join(" "), labelText(element, root)];
    // Undefined if all the names are blank, which tells callers to look for another one.
    return [...names, attribute(element, "placeholder")].find((name) => name.trim() !== "");
  };
  const fallbackName = (element: Element) =>
    attribute(element, "title") || attribute(element, "alt") || attribute(element, "name");
  /** For a button or link that holds nothing but an icon. */
  const iconName = (element: Element) => {
    const icon = prototype.querySelector.call(element, "img[alt], [aria-label]");
    return icon ? attribute(icon, "aria-label") || attribute(icon, "alt") : "";
  };
  const fieldNames = (element: Element) => ({
    type: typeOf(element) || undefined,
    role: attribute(element, "role").slice(0, 200) || undefined,
    autocomplete: attribute(element, "autocomplete").slice(0, 200) || undefined,
    name: attribute(element, "name").slice(0, 200) || undefined,
    id: attribute(element, "id").slice(0, 200) || undefined,
  });

  // The record lives on the page's global object and outlasts a single script. Where there is
  // none, an empty map means that no typing is known.
  const typingRecord =
    (globalThis as { typingRecord?: TypingRecord }).typingRecord ?? new Map<Element, number[]>();
  // A period without an end is still running: until then defaults to the time itself. A time of
  // 150 lies in a period from 100 without an end, but not in one from 100 to 120.
  const wasHandedOver = (time: number) =>
    handOvers.some(({ from, until = time }) => from <= time && time <= until);
  /** Its content is for the person's eyes only: it is sensitive, or they have typed into it during a hand-over. */
  const holdsSecret = (element: Element): boolean => {
    // Comes first, so that typing during a hand-over counts whatever kind of element it went into.
    if (typingRecord.get(element)?.some(wasHandedOver)) return true;
    const isField = isTextField(element) || element instanceof HTMLSelectElement || isEditable(element);
    if (!isField || ["button", "submit", "reset", "image"].includes(typeOf(element))) return false;
    // Calling label here would never end, as label calls holdsSecret.
    const label = clip(givenName(element) ?? fallbackName(element), 120);
    return sensitiveKindOf({ ...fieldNames(element), label }) !== undefined;
  };
  // Goes through recorded fields alone, so a sensitive field without recorded typing is not in the
  // list.
  const secretFields = () =>
    [...typingRecord.keys()].filter(
      (field): field is HTMLElement => field instanceof HTMLElement && holdsSecret(field),
    );

  const label = (element: Element): string => {
    const given = givenName(element);
    if (given !== undefined) return given;
    if (element instanceof HTMLImageElement) return element.alt;
    // Must stay ahead of the value and the text below, or a secret would become the element's name
    // and appear in descriptions.
    if (holdsSecret(element)) return fallbackName(element);
    const value = isTextField(element) || element instanceof HTMLButtonElement ? element.value : "";
    return text(element).trim() || fallbackName(element) || value || iconName(element);
  };

  const inputRoles: Record<string, string> = {
    button: "button",
    submit: "button",
    reset: "button",
    image: "button",
    checkbox: "checkbox",
    radio: "radio",
    range: "slider",
    file: "file-upload",
    text: "textbox",
  };
  const tagRoles = new Map([
    ["a", "link"],
    ["button", "button"],
    ["summary", "button"],
    ["select", "combobox"],
    ["textarea", "textbox"],
  ]);
  // The page's own role goes first. An input type missing from the table gets a name made from it,
  // such as "date-field".
  const role = (element: Element): string => {
    const own = attribute(element, "role");
    if (own) return clip(own, 40);
    if (element instanceof HTMLInputElement) return inputRoles[element.type] ?? `${element.type}-field`;
    return tagRoles.get(tag(element)) ?? (isEditable(element) ? "textbox" : clip(tag(element), 40));
  };

  return {
    tables,
    attribute,
    roots,
    parentOf,
    closest,
    contains,
    findAll,
    box,
    tag,
    renderedText,
    clip,
    fold,
    isVisible,
    isEditable,
    toScreen,
    elementAt,
    byRef,
    isCaptcha,
    hasCaptcha,
    holdsSecret,
    secretFields,
    label,
    role,
    isChecked: (element: Element) =>
      (element instanceof HTMLInputElement && element.checked) ||
      attribute(element, "aria-checked") === "true",
    // The attribute is asked as well, because elements that a page builds itself don't match
    // :disabled.
    isDisabled: (element: Element) =>
      prototype.matches.call(element, ":disabled") || attribute(element, "aria-disabled") === "true",
    describe: (element: Element) => `${role(element)} "${clip(label(element), 60)}"`,
    // Leads from a part, such as an icon in a button, to the field around it. An element outside
    // any field stands for itself.
    fieldAround: (element: Element) => closest(element, tables.fieldSelector) ?? element,
    fieldInfo: (field: Element) => ({
      tag: tag(field),
      ...fieldNames(field),
      label: clip(label(field), 120),
    }),
  };
}
