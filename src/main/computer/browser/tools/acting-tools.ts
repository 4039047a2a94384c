/*
 * Defines the tools with which a model changes something in the built-in browser: it can navigate,
 * click, type, press keys, choose options, manage tabs, set a viewport and run code. Each run
 * cleans its raw input, takes the page from the call and answers with a line of text for the
 * model. The tools that act on an element first fetch its current state and pass it through the
 * guards, so a refusal is thrown before the page is touched. Typing and tab handling are longer
 * and stand as functions below the list.
 */
import { firstPart } from "../../../../agent/tools/cut-text.ts";
import { toolNames } from "../../../../shared/threads/tool-names.ts";
import {
  captchaToolError,
  fieldContentNote,
  invalidValueError,
  noFocusError,
  notWritableError,
} from "../model-texts.ts";
import { type BrowserCall, type BrowserToolDefinition, joinLines } from "./browser-call.ts";
import { assertFocusTakesKeys, assertOnTop, assertUsable } from "./field-guards.ts";
import { clipText, finiteNumber, parseSnapshotRef, requireRef, tabIdParam } from "./tool-inputs.ts";

const maxAddressLength = 8_000;
const maxInputLength = 20_000;

/** The tools that change something, which the permission decision may refuse or ask about. */
export const actingTools: readonly BrowserToolDefinition[] = [
  {
    name: "browser_navigate",
    description:
      "Open a URL in Tavrino's built-in browser (a Chromium browser inside the app that the user watches live). Use it for any web task: research, filling forms, testing a local dev server (http://localhost:PORT) or a built page (file:///…). Prefer it over opening the user's own browser. Returns the page's interactive elements with refs.",
    properties: { url: { type: "string" }, new_tab: { type: "boolean" }, ...tabIdParam },
    required: ["url"],
    async run(input, call) {
      const url = clipText(input.url, maxAddressLength) ?? "";
      call.mark("Navigate", firstPart(url, 80));
      // With no tab at all there is nothing to navigate, so one is opened even if new_tab was not
      // asked for.
      if (input.new_tab === true || call.browser.tabs.length === 0) await call.openTab();
      const isOpen = await call.page.navigate(url);
      // Checked before isOpen, so an error on the tab decides the answer whatever navigate
      // returned.
      const { error } = call.page.tab;
      if (error !== undefined) return call.report(`Sayfa hata verdi: ${error}`);
      return call.report(isOpen ? "Sayfa açıldı." : "Bu adres bir sayfa açmadı; önceki sayfa duruyor.");
    },
  },
  {
    name: "browser_click",
    description:
      "Click an element by ref (from browser_snapshot), or at x/y page coordinates (from browser_screenshot). Sends real mouse events. Never use it on CAPTCHAs or bot checks: call request_user_takeover instead.",
    properties: {
      ...tabIdParam,
      ref: { type: "string" },
      x: { type: "number" },
      y: { type: "number" },
      button: { type: "string", enum: ["left", "right", "middle"] },
      double: { type: "boolean" },
    },
    // Any button other than "right" or "middle", including a missing one, counts as left.
    async run({ button, ...input }, call) {
      const ref = parseSnapshotRef(input.ref);
      const [x, y] = [finiteNumber(input.x), finiteNumber(input.y)];
      // A ref wins over coordinates. Both x and y are needed: x 0 with y 0 is a valid point
      // because they are compared with undefined, while x alone gives false and throws.
      const location = ref ? { ref } : x !== undefined && y !== undefined && { x, y };
      if (!location) throw new Error("ref ya da x ve y verin.");
      const element = await call.page.target(location);
      // Both guards run before the mark and the click, so a refused element receives no mouse
      // events.
      assertUsable(element, "click");
      assertOnTop(element);
      call.mark("Click", element.description);
      const pressed = button === "right" || button === "middle" ? button : "left";
      await call.page.click(element, pressed, input.double === true ? 2 : 1);
      return call.report(`Tıklandı: ${element.description}.`);
    },
  },
  {
    name: "browser_type",
    description:
      "Type text into a field by ref (focuses it first). clear: replace the current value. submit: press Enter afterwards. Passwords, one-time codes, card, bank and ID numbers are refused: ask the user with request_user_takeover.",
    properties: {
      ...tabIdParam,
      ref: { type: "string" },
      text: { type: "string" },
      clear: { type: "boolean" },
      submit: { type: "boolean" },
    },
    required: ["ref", "text"],
    run: typeText,
  },
  {
    name: "browser_press_key",
    description:
      'Press a key or combination in the page: "Enter", "Tab", "Escape", "ArrowDown", "Backspace", "Meta+A", "Shift+Tab"…',
    properties: { ...tabIdParam, key: { type: "string" } },
    required: ["key"],
    async run(input, call) {
      const key = clipText(input.key, 40) ?? "";
      // Keys go to whatever has the focus, so that is examined first. The flag is true just for
      // Tab, Shift+Tab, Esc and Escape in any letter case; "Shift+Escape" gives false.
      assertFocusTakesKeys(await call.page.focused(), /^(?:tab|shift\+tab|esc|escape)$/i.test(key.trim()));
      call.mark("PressKey", key);
      await call.page.press(key);
      return call.report(`${key} basıldı.`);
    },
  },
  {
    name: "browser_select",
    description: "Choose an option of a dropdown (<select>) by its visible text or value.",
    properties: { ...tabIdParam, ref: { type: "string" }, option: { type: "string" } },
    required: ["ref", "option"],
    async run(input, call) {
      const ref = requireRef(input.ref);
      // The same guard as for typing, since choosing an option also fills in a field.
      assertUsable(await call.page.target({ ref }), "fill");
      call.mark("Select");
      return call.report(`Seçildi: ${await call.page.select(ref, clipText(input.option, 300) ?? "")}.`);
    },
  },
  {
    name: "browser_tab",
    description:
      "Manage the built-in browser: new (optionally with url), close, select a tab, or back / forward / reload the page.",
    properties: {
      action: { type: "string", enum: ["new", "close", "select", "back", "forward", "reload"] },
      tab_id: { type: "string" },
      url: { type: "string" },
    },
    required: ["action"],
    run: manageTab,
  },
  {
    name: "browser_viewport",
    description:
      "Lay the built-in browser's page out at another screen size, like DevTools' device toolbar, to check responsive layout: preset mobile (390×844, phone: mobile layout, touch, mobile user agent), tablet (768×1024) or desktop (back to the panel's own size), or a custom width and height. The page reloads so the site serves that version, and the setting stays on this tab until you change it. Coordinates, refs and screenshots keep working as usual. Check overflow and hidden buttons with browser_screenshot after it, and set desktop again when done.",
    properties: {
      ...tabIdParam,
      preset: { type: "string", enum: ["mobile", "tablet", "desktop"] },
      width: {
        type: "number",
        description: "Custom width in CSS pixels (200–4000); below 1024 counts as a phone or tablet.",
      },
      height: { type: "number", description: "Custom height in CSS pixels (200–4000)." },
    },
    async run(input, call) {
      call.mark("Viewport");
      const viewport = await call.page.setViewport({
        preset: clipText(input.preset, 20),
        width: finiteNumber(input.width),
        height: finiteNumber(input.height),
      });
      // No viewport in the result means that the tab is back at the panel's own size.
      if (!viewport) return call.report("Masaüstü görünümüne dönüldü (panelin kendi boyutu).");
      // These are the sizes really in use, which differ from the requested ones when clamped is
      // set.
      const { width, height, mobile, clamped } = viewport;
      return call.report(
        joinLines(
          `Görünüm ${width}×${height}${mobile ? " (mobil: dokunmatik, mobil tarayıcı kimliği)" : ""}; sayfa yeniden yüklendi.`,
          clamped &&
            "İstenen boyut panele sığmadığı için panelin boyutuna kısaltıldı; tam boyut için kullanıcıdan tarayıcı panelini büyütmesini isteyebilirsin.",
        ),
      );
    },
  },
  {
    name: toolNames.browserEvaluate,
    description:
      "Run JavaScript in the page (like the DevTools console) and return the JSON result. For inspecting or testing a web app you build; the user approves each call. Not for getting around site rules.",
    properties: { ...tabIdParam, code: { type: "string" } },
    required: ["code"],
    async run(input, call) {
      // Comes first, so that no code runs in a page that shows a CAPTCHA.
      if (await call.page.hasCaptcha()) throw new Error(captchaToolError);
      call.mark("Evaluate");
      const value = await call.page.evaluate(clipText(input.code, maxInputLength) ?? "");
      // An undefined result is named in words, as there is no text to send; anything else passes
      // through hideSecrets before the model gets it.
      return value === undefined ? "undefined" : call.page.hideSecrets(value);
    },
  },
];

/** Inputs of these types ignore inserted text, so their value is set. */
const exampleValues = new Map([
  ["date", "2025-12-31"],
  ["datetime-local", "2025-12-31T23:59"],
  ["month", "2025-12"],
  ["week", "2025-W52"],
  ["time", "23:59"],
  ["color", "#ff8800"],
  ["range", "50"],
]);

/**
 * Writes text in one of three ways: setting the value for types such as date, choosing an option
 * for a select, and inserting at the caret for the rest. The focus is checked again after each
 * step that could move it, because inserted text and deletions follow the focus and not the ref.
 * The content is read back at the end, so that the answer rests on what the field holds and not on
 * what was sent.
 */
async function typeText(input: Readonly<Record<string, unknown>>, call: BrowserCall): Promise<string> {
  const ref = requireRef(input.ref);
  const text = clipText(input.text, maxInputLength) ?? "";
  const { page } = call;
  const field = await page.target({ ref });
  assertUsable(field, "fill");
  // A select is not editable but is let through, because its text names an option.
  if (!field.editable && field.tag !== "select") throw new Error(notWritableError(field.description));
  // Such a field has something else on top of it, so the test for being on top would refuse it.
  const isDrawnOver = field.isDrawnOver === true;
  if (!isDrawnOver) assertOnTop(field);
  call.mark("Type", field.description);

  // Keys go to the focus, which the page may have passed on after any step.
  const checkFocus = async () => {
    // Throws unless the focus is on a writable field that the guard accepts.
    const focus = await page.focused();
    assertFocusTakesKeys(focus);
    if (focus.kind !== "field") throw new Error(noFocusError(field.description));
    if (focus.isReadOnly) throw new Error(notWritableError(field.description));
  };
  // A field without a type looks up the empty text, which is not in the map, and takes the other
  // branch. The example is used only in the error: a refused date names "2025-12-31" as the form
  // to follow.
  const example = exampleValues.get(field.type ?? "");
  if (example !== undefined) {
    // Focused without a click, which would move a slider.
    await page.selectContent(ref);
    await checkFocus();
    // Setting replaces the whole value, so clear makes no difference on this path.
    if (!(await page.setValue(ref, text))) throw new Error(invalidValueError(field.description, example));
  } else {
    const isSelect = field.tag === "select";
    // A field that is drawn over is focused directly and clicked only if that fails; any other
    // field is clicked at once.
    if (!isDrawnOver || !(await page.focusField(ref))) await page.click(field);
    if (isDrawnOver && !isSelect) {
      await checkFocus();
      // The editor on top keeps its own selection, so it is steered with key presses. Without
      // clear, the caret goes to the end and the text is added there.
      await page.pressInEditor(input.clear === true ? "select-all" : "move-to-end");
      if (input.clear === true) await page.deleteSelection();
    } else if (input.clear === true && !isSelect) {
      await page.selectContent(ref);
      // Selecting may have moved the focus, and deleting without this check could empty another
      // field.
      await checkFocus();
      await page.deleteSelection();
    } else if (!isSelect) await page.moveCaretToEnd(ref);
    // Clearing or moving the caret can run page code that shifts the focus, so it is checked once
    // more before inserting. Empty text inserts nothing: together with clear it just empties the
    // field.
    await checkFocus();
    // A select has no caret: inserted text would land in the field that had it last.
    if (text !== "") await (isSelect ? page.select(ref, text) : page.insertText(text));
  }
  // Read before Enter, which may send the form and replace the page along with the field.
  const content = await page.readField(ref, isDrawnOver);
  const isSubmitted = input.submit === true;
  if (isSubmitted) await page.press("Enter");
  // Counts the text after clipping, so a longer input is reported with the length really used.
  const line = `${field.description} alanına ${text.length} karakter yazıldı${isSubmitted ? " ve Enter'a basıldı" : ""}.`;
  return call.report(line + fieldContentNote(content), isSubmitted);
}

/**
 * The keys are the very actions passed to move, so each one finds its line directly.
 */
const moveLines = { back: "Geri gidildi.", forward: "İleri gidildi.", reload: "Yenilendi." };

/**
 * The action is marked before it is checked, so an unknown one leaves a mark too.
 */
async function manageTab(input: Readonly<Record<string, unknown>>, call: BrowserCall): Promise<string> {
  const { browser, tabId } = call;
  const action = clipText(input.action, 20) ?? "";
  call.mark("Tab", action);
  switch (action) {
    case "new": {
      // Optional here: without an address the new tab simply stays as it was opened.
      const url = clipText(input.url, maxAddressLength);
      await call.openTab();
      if (url) await call.page.navigate(url);
      return call.report(`Yeni sekme açıldı (${call.page.tab.id}).`, Boolean(url));
    }
    case "close":
      // Closing is skipped when no tab is found, and the answer is the same.
      browser.findTab(tabId)?.page.close();
      return "Sekme kapatıldı.";
    case "select":
      if (tabId === undefined) throw new Error("tab_id gerekli.");
      // Must come before activate, so that a page that is refused does not become the active tab.
      await call.page.assertAllowed();
      browser.activate(tabId);
      return call.report("Sekmeye geçildi.");
    case "back":
    case "forward":
    case "reload":
      await call.page.move(action);
      return call.report(moveLines[action]);
    default:
      // A missing action ends up here as well, since it was turned into the empty text.
      throw new Error("Bilinmeyen işlem.");
  }
}
