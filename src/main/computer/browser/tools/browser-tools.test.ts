/*
 * Runs the browser tools against small pages and checks both what the model is told and what
 * really happened. A test adds its HTML to the site fixture, opens the address and calls tools by
 * name. The refs e1, e2 and so on come from the snapshot taken on opening, in page order, so
 * adding or moving an element in the HTML shifts the refs used further down. The page's own state
 * is read through the browser fixture, past the tools, and is polled where the page may change
 * after the tool has answered.
 */
import { PNG } from "pngjs";
import { describe, expect, vi } from "vitest";
import { test } from "../testing/browser-test.ts";

/**
 * Gives a pixel's colour as six hex digits. The decoded image has four bytes per pixel, row after
 * row, and the slice stops before the fourth, alpha. In an image 1600 wide, the point 540, 205
 * starts at byte (205 × 1600 + 540) × 4 = 1,314,160.
 */
const colourAt = (png: Buffer, x: number, y: number) => {
  const { data, width } = PNG.sync.read(png);
  return data.toString("hex", (y * width + x) * 4, (y * width + x) * 4 + 3);
};

test("the panel is told what the agent does in the person's language", async ({ browser, site }) => {
  const url = site.add("<button>Pay</button>");
  // The state forgets an action after a few seconds, which starting the browser may take.
  using markAgent = vi.spyOn(browser.manager, "markAgent");
  await browser.open(url);
  // The label comes from the translated texts and is English here, although the answers meant for
  // the model are in Turkish. The mark joins label and detail with a colon.
  expect(markAgent).toHaveBeenLastCalledWith("thread", `Opening page: ${url}`);
  await browser.call("click", { ref: "e1" });
  expect(markAgent).toHaveBeenLastCalledWith("thread", 'Clicking: button "Pay"');
});

describe("reading", () => {
  test("a snapshot lists headings and numbers what can be used", async ({ browser, site }) => {
    // The inputs named "id" and "getAttribute" hide the form's own members of those names, so
    // `form.id` is an input and `form.getAttribute()` would throw. A snapshot script that reads
    // attributes straight off the form breaks here.
    const url = site.add(`<title>Shop</title><h1>Cart</h1><div role="alert">Sold out</div>
      <a href="/next"><img alt="Next" width="9" height="9"></a> <button disabled aria-expanded="false"><span onclick="">Pay</span></button>
      <form onclick="" aria-label="Order"><input name="id" value="7"><input name="getAttribute" type="hidden"></form>
      <label><input type="checkbox" checked style="opacity:0"> Gift</label>
      <button role="switch" aria-checked="true">Fast</button>
      <select aria-label="Size"><option>S<option selected>M</select>
      <div tabindex="0" aria-label="Row"><span onclick="">Name</span><button>Delete</button></div>
      <button hidden>Hidden</button><button style="position:absolute;top:1000px">Near</button>
      <button style="position:absolute;top:5000px">Far</button>`);
    // Headings and alerts are listed without a ref. The clickable spans inside the button and the
    // row get no line of their own, while the Delete button in the row does. The transparent
    // checkbox counts as usable, the hidden button and hidden input do not. Near, just below the
    // view, is listed with a remark, whereas Far, at 5000 px, is left out.
    expect((await browser.open(url)).split("\n")).toEqual([
      "Sayfa açıldı.",
      `Sayfa: Shop — ${url}`,
      "# Cart",
      "! uyarı: Sold out",
      '[e1] link "Next" → /next',
      '[e2] button "Pay" (devre dışı) (açık=false)',
      '[e3] form "Order"',
      '[e4] textbox "id" değer="7"',
      '[e5] checkbox "Gift" (işaretli)',
      '[e6] switch "Fast" (işaretli)',
      '[e7] combobox "Size" seçili="M" seçenekler=[S | M]',
      '[e8] div "Row"',
      '[e9] button "Delete"',
      '[e10] button "Near" (görünür alanın dışında)',
    ]);
    expect(await browser.call("snapshot", { full: true })).toContain('[e11] button "Far"');
    // A plain snapshot replaces the refs of the full one. It ends at e10 again, so e11 must be
    // reported as not found instead of still leading to Far. A ref like e12345 fails earlier, with
    // a different message, because its form is invalid.
    await browser.call("snapshot");
    await expect(browser.call("click", { ref: "e11" })).rejects.toThrow('"e11" bulunamadı');
    await expect(browser.call("click", { ref: "e12345" })).rejects.toThrow('Geçersiz ref "e12345"');
  });

  test("a long list stops at 250 elements, and a long text at 20,000 characters", async ({
    browser,
    site,
  }) => {
    // The main element holds 4,100 × 5 = 20,500 characters, or 20,499 without the last space. With
    // 20,000 shown, 499 remain. The text also starts with "word", so neither the buttons nor the
    // heading before the main element are part of it.
    await browser.open(
      site.add(`${"<button>b</button>".repeat(300)}<h2>After</h2><main>${"word ".repeat(4_100)}</main>`),
    );
    // Without the m flag, `$` matches just the end of the whole answer, so the heading after the
    // buttons must be missing too once the list has been cut.
    expect(await browser.call("snapshot")).toMatch(/\[e250\] button "b"\n… \(liste kısaltıldı\)$/);
    expect(await browser.call("read_text")).toMatch(/^word word .*\n…\(499 karakter daha\)$/s);
  });

  test("the console has calls, uncaught errors and failed requests", async ({ browser, site }) => {
    const missing = site.add((response) => response.writeHead(404).end());
    const url = site.add(
      `<img src="${missing}"><script>console.log("%s of %d", "one", 2, { a: 1 }); nope()</script>`,
    );
    await browser.open(url);
    // The placeholders take "one" and 2; the object has no placeholder left and is appended, as a
    // browser console does it.
    expect(await browser.call("console")).toContain(`[info] one of 2 {a: 1}  (${url}:1)`);
    const errors = await browser.call("console", { only_errors: true });
    expect(errors).toContain("[error] Uncaught ReferenceError: nope is not defined");
    expect(errors).toContain("404");
    expect(errors).not.toContain("[info]");
  });

  test("scrolling moves the area at the element, and says when the end is reached", async ({
    browser,
    site,
  }) => {
    await browser.open(
      site.add(`<div style="height:100px;overflow:auto"><p style="margin:0;height:500px"><a href="#">In</a></div>
        <pre style="overflow:auto;height:1000px">${"wide ".repeat(900)}</pre>`),
    );
    // The second figure is the height of the content, 500, and not the 400 px that a box 100 px
    // high can travel.
    expect(await browser.call("scroll", { direction: "down", ref: "e1", amount: 5 })).toContain(
      "Kaydırıldı: 20/500 px.",
    );
    // Without a ref the page itself has to move. The `pre` overflows sideways only, so it must not
    // be picked as the area for scrolling down. One step reaches the bottom of this page, which
    // makes the second call report the end.
    expect(await browser.call("scroll", { direction: "down" })).toContain("Kaydırıldı: ");
    expect(await browser.call("scroll", { direction: "down" })).toContain("Daha fazla kaydırılamıyor");
  });

  test("waiting ends when a hover has brought the text", async ({ browser, site }) => {
    // The text is "GİRİŞ" and the search is for "giriş". Ordinary lower-casing turns İ into an i
    // followed by a combining dot, which would not match, so the comparison has to cope with
    // Turkish letters.
    await browser.open(
      site.add(`<button onmouseover="setTimeout(() => this.after('Menu GİRİŞ'), 50)">Menu</button>`),
    );
    // Running out of time is an ordinary answer and not an error, so the model can go on from
    // there.
    expect(await browser.call("wait", { text: "giriş", ms: 1 })).toBe('"giriş" süre içinde görünmedi.');
    await browser.call("hover", { ref: "e1" });
    expect(await browser.call("wait", { text: "giriş" })).toBe('"giriş" sayfada göründü.');
  });
});

describe("acting", () => {
  test("a form is filled in and sent", async ({ browser, site }) => {
    await browser.open(
      site.add(`<form method="post" action="/order"><input name="who" value="old"><select name="size">
        <option value="large">Extra large<option value="l">Large<option value="i">İri<option disabled>Small</select>
        <div contenteditable>old</div></form>`),
    );
    expect(await browser.call("select", { ref: "e2", option: "iri" })).toContain("Seçildi: İri.");
    await expect(browser.call("select", { ref: "e2", option: "small" })).rejects.toThrow("devre dışı");
    // " LARGE" fits two options: "large" is the value of Extra large and also the label of Large.
    // The label wins, after trimming and ignoring case, and the `size=l` in the posted body
    // confirms the choice.
    expect(await browser.call("select", { ref: "e2", option: " LARGE" })).toContain("Seçildi: Large.");
    await expect(browser.call("select", { ref: "e2", option: "tiny" })).rejects.toThrow(
      "Extra large | Large",
    );
    await browser.call("type", { ref: "e3", text: "note", clear: true });
    // The shortcut must really select the editor's content, since the x that follows has to
    // replace "note" and not be added to it.
    await browser.call("press_key", { key: "Meta+A" });
    await browser.call("press_key", { key: "x" });
    expect(await browser.read("document.querySelector('div').textContent")).toBe("x");
    // The plus sign separates the keys of a combination, so on its own it leaves no key to press.
    await expect(browser.call("press_key", { key: "+" })).rejects.toThrow("Tuş belirtilmedi.");
    await browser.call("type", { ref: "e1", text: "Ayşe", clear: true, submit: true });
    // Sending the form starts a navigation that may reach the server after the tool has answered,
    // hence the poll. The ş arrives as its two UTF-8 bytes, C5 9F.
    await expect
      .poll(() => site.requests.find(({ path }) => path === "/order")?.body)
      .toBe("who=Ay%C5%9Fe&size=l");
  });

  test("text is added at the end of what a field holds", async ({ browser, site }) => {
    const text = "word ".repeat(40);
    // Each field rules out a shortcut. An email input does not support `setSelectionRange`, the
    // textarea has long lines that can wrap, where the End key stops at the end of a visual line,
    // and the editable div spreads its text over two paragraphs.
    await browser.open(
      site.add(`<input type="email" size="10" value="someone@"><textarea>${text}\n${text}</textarea>
        <div contenteditable><p>${text}</p><p>${text}</p></div>`),
    );
    for (const ref of ["e1", "e2", "e3"]) await browser.call("type", { ref, text: "end" });
    // The first "end" must finish the content. Text put at the end of the first line gives an
    // index + 3 below the length, and missing text gives -1 + 3 = 2, so both mistakes yield false.
    const ends = `[...document.querySelectorAll("input, textarea, div")].map((field) =>
      (field.value ?? field.textContent).indexOf("end") + 3 === (field.value ?? field.textContent).length)`;
    expect(await browser.read(ends)).toEqual([true, true, true]);
  });

  test("fields without a caret get the value or refuse it, and no other field gets the text", async ({
    browser,
    site,
  }) => {
    await browser.open(
      site.add(`<div contenteditable>Note</div><select><option>Small<option>Large</select><input type="date">
        <input type="range"><input type="checkbox"><input readonly value="fixed">
        <script>seen = []; oninput = ({ target }) => seen.push(target.value)</script>`),
    );
    const type = (ref: string, text: string) => browser.call("type", { ref, text });
    // Puts the focus into the editable note first. Typing into a field that does not take the
    // focus would otherwise end up there unnoticed; the last check finds the note unchanged.
    await browser.call("click", { ref: "e1" });
    await type("e2", "large");
    await type("e3", "2024-05-06");
    await expect(type("e3", "6 May")).rejects.toThrow("Örnek: 2025-12-31");
    await type("e4", "80");
    for (const ref of ["e5", "e6"])
      await expect(type(ref, "x")).rejects.toThrow("yazılabilir bir alan değil");
    // One input event per accepted value shows that the page is told of values that are set
    // without typing. The refused date, the checkbox and the read-only field add nothing.
    expect(await browser.read("seen")).toEqual(["Large", "2024-05-06", "80"]);
    expect(await browser.call("snapshot")).toMatch(/"Note"\n.*\n.*değer="2024-05-06"/);
  });

  test("the answer names what a field holds after the typing", async ({ browser, site }) => {
    await browser.open(
      site.add(`<input type="number"><input maxlength="4">
        <input value="MM/DD" onclick="this.setSelectionRange(0, 2)"><input oninput="this.value = ''">`),
    );
    const held: string[] = [];
    // The expression strips everything up to "yazıldı." and everything after the first line, which
    // leaves the sentence about the content.
    for (const [ref, text] of Object.entries({ e1: "12,5", e2: "abcdef", e3: "05", e4: "x" }))
      held.push((await browser.call("type", { ref, text })).replace(/^.* yazıldı\. |\n.*/gs, ""));
    // The answer must come from the field and not from the text sent. The number input drops the
    // comma of 12,5, `maxlength` cuts abcdef to abcd, the page selects MM on click so that 05
    // replaces just that part, and the last field empties itself.
    expect(held).toEqual([
      'Alanda şimdi "125" var.',
      'Alanda şimdi "abcd" var.',
      'Alanda şimdi "05/DD" var.',
      "Alan şimdi boş.",
    ]);
  });

  test("an editor that draws over its field is typed into, but a dialog over a field is not", async ({
    browser,
    site,
  }) => {
    const layer = (position: string, attributes: string, content: string) =>
      `<div ${attributes} style="position:${position};inset:0;background:#fff">${content}</div>`;
    // The drawn layer covers the textarea, so a click never lands on the field itself, yet the
    // wrapper passes the focus on to it. What counts is where the focus ends up.
    await browser.open(
      site.add(`<div style="position:relative;height:40px" onmousedown="event.preventDefault(); field.focus()">
        <textarea id="field" oninput="drawn.textContent = value">old</textarea>${layer("absolute", 'id="drawn"', "old")}</div>`),
    );
    expect(await browser.call("type", { ref: "e1", text: " text" })).toContain('"old text" var');
    expect(await browser.call("type", { ref: "e1", text: "new", clear: true })).toContain('"new" var');
    // This layer hands the focus to the other input, but the text must still reach the textarea
    // that the ref names.
    const list = layer("absolute", 'onmousedown="event.preventDefault(); other.focus()"', "The other's list");
    await browser.open(site.add(`<input id="other"><textarea></textarea>${list}`));
    expect(await browser.call("type", { ref: "e2", text: "mine" })).toContain('"mine" var');
    // Here the covering layer is a fixed one with its own focused input and nothing that leads to
    // the field below, so the call has to fail instead of typing past the dialog.
    await browser.open(site.add(`<input id="field">${layer("fixed", "", "<input autofocus>")}`));
    await expect(browser.call("type", { ref: "e1", text: "x" })).rejects.toThrow("tıklanamadı");
  });

  test("web components are read and used as one sees them", async ({ browser, site }) => {
    // In the source "Last" comes before "Send", but the slots show them the other way round and
    // put "Send" into the button. Both the button's name and the order of the text must follow the
    // slots.
    await browser.open(
      site.add(`<x-box><b slot="end">Last</b><span>Send</span></x-box><script>
        customElements.define("x-box", class extends HTMLElement {
          connectedCallback() {
            this.attachShadow({ mode: "open" }).innerHTML = \`<label>Name <input></label>
              <button onclick="this.nextElementSibling.textContent = 'Sent ' + this.getRootNode().querySelector('input').value">
              <slot></slot></button><p></p><slot name="end"></slot>\`;
          }
        })</script>`),
    );
    expect(await browser.call("snapshot")).toMatch(/\[e1\] textbox "Name"\n\[e2\] button "Send"$/);
    await browser.call("type", { ref: "e1", text: "Ada" });
    expect(await browser.call("click", { ref: "e2" })).toContain('değer="Ada"');
    expect(await browser.call("wait", { text: "sent ada" })).toContain("sayfada göründü");
    expect(await browser.call("read_text")).toMatch(/^Name\s+Send\s+Sent Ada\s+Last$/);
  });

  test("Escape ends a page's full screen", async ({ browser, site }) => {
    await browser.open(site.add("<p>Film</p>"));
    await browser.read("document.querySelector('p').requestFullscreen()");
    expect(await browser.read("document.fullscreenElement !== null")).toBe(true);
    // The page has no key handler, and leaving full screen is the browser's own reaction to
    // Escape. A key event delivered to the page alone would change nothing.
    await browser.call("press_key", { key: "Escape" });
    await expect.poll(() => browser.read("document.fullscreenElement")).toBeNull();
  });

  test("a click hits the element, or names what covers it", async ({ browser, site }) => {
    await browser.open(
      site.add(`<p style="width:300px;line-height:60px;font:16px/60px monospace">${"x".repeat(26)}
        <a href="#hit">ab cd</a></p><button onclick="document.title='paid'">Pay</button>
        <div role="dialog" aria-label="Cookies" style="position:fixed;inset:150px 0 0"></div>`),
    );
    // Makes sure that the link is broken over two lines, with "ab" at the right end of one and
    // "cd" at the left start of the next. The middle of its bounding box then holds no link text,
    // so the click has to aim at one of the two pieces.
    expect(await browser.read("document.links[0].getClientRects().length")).toBe(2);
    await browser.call("click", { ref: "e1" });
    await expect.poll(() => browser.read("location.hash")).toBe("#hit");
    await expect(browser.call("click", { ref: "e2" })).rejects.toThrow('üzerinde dialog "Cookies" var');
    // The unchanged title shows that the refused click did not reach the button underneath.
    expect(await browser.read("document.title")).toBe("");
  });

  test("code runs once, as a script or as a function body", async ({ browser, site }) => {
    await browser.open(site.add("<script>var orders = 0</script>"));
    const evaluate = (code: string) => browser.call("evaluate", { code });
    // `JSON.parse` throws a SyntaxError while the code is already running. Taking that for code
    // that does not parse, and trying it again as a function body, would count the order twice;
    // the next line expects 1.
    await expect(evaluate("orders++; JSON.parse('{')")).rejects.toThrow("SyntaxError");
    expect(await evaluate("const seen = orders; ({ seen })")).toBe('{\n  "seen": 1\n}');
    // Declaring `seen` a second time must not clash with the previous call, and a promise as the
    // last value is awaited.
    expect(await evaluate("const seen = Promise.resolve('again'); seen")).toBe('"again"');
    // A top-level `return` is valid only in a function body. The trailing comment would swallow a
    // closing brace that the wrapper put on the same line.
    expect(await evaluate("await 1; return orders // comment")).toBe("1");
    expect(await evaluate("void 0")).toBe("undefined");
    expect(await evaluate("window")).toBe("Window");
    expect(await evaluate("'x'.repeat(30000)")).toHaveLength(20_000);
  });

  test("a call keeps to its tab when the page opens a pop-up, and names the tab that it used", async ({
    browser,
    site,
  }) => {
    const popUp = site.add("<title>Pop-up</title><input autofocus>");
    await browser.open(site.add(`<title>First</title><input onclick="window.open('${popUp}')">`));
    const first = browser.manager.tab();
    // The click that precedes the typing opens the pop-up, which becomes the active tab in the
    // middle of the call. The text must still go to the tab that the call fixed at its start.
    await browser.call("type", { ref: "e1", text: "hello" });
    await expect.poll(() => browser.manager.tab().info.title).toBe("Pop-up");
    expect(await browser.call("snapshot")).not.toContain("hello");
    // With a tab id the report stays with the named tab, although the pop-up is the active one.
    // Without an id, as in the snapshot above, the active tab is used.
    const report = await browser.call("scroll", { direction: "up", tab_id: first.id });
    expect(report).toMatch(/Sayfa: First — .*\n.*değer="hello"/);
    expect((await browser.screenshot({ tab_id: first.id })).caption).toMatch(/^First — /);
    expect(await browser.call("tabs")).toMatch(/^ {2}\S+ {2}First — .*\n\* \S+ {2}Pop-up — /);
  });

  test("history, new tabs and closing", async ({ browser, site }) => {
    await expect(browser.call("snapshot")).rejects.toThrow("No open tabs");
    expect(await browser.call("tab", { action: "close" })).toBe("Sekme kapatıldı.");
    await browser.open(site.add("<title>One</title>"));
    // Opening a second address reuses the tab, which is what gives the back action a page to
    // return to.
    await browser.open(site.add("<title>Two</title>"));
    await browser.call("tab", { action: "back" });
    await expect.poll(() => browser.manager.tab().info).toMatchObject({ title: "One", canGoForward: true });
    await browser.call("tab", { action: "new" });
    await browser.call("navigate", { url: site.add("<title>Three</title>"), new_tab: true });
    const [, middle, last] = browser.manager.tabs.map(({ id }) => id);
    await browser.call("tab", { action: "select", tab_id: middle });
    // Closing the active middle tab passes the activity to the one after it, not back to the
    // first.
    await browser.call("tab", { action: "close" });
    expect(browser.manager.state.activeId).toBe(last);
    // An id that no longer exists must fail. Falling back to the active tab would navigate a page
    // that the model did not mean.
    await expect(browser.call("navigate", { url: site.address("/"), tab_id: middle })).rejects.toThrow(
      "not found",
    );
  });
});

describe("sizes", () => {
  const marker = `<body style="margin:0;height:4000px"><button onclick="document.title='hit'"
    style="position:absolute;left:800px;top:1200px;width:100px;height:100px;border:0;background:#f00">Go</button>`;

  test("a point of a scaled-down screenshot is clicked where it is seen", async ({ browser, site }) => {
    await browser.open(site.add(marker));
    // A view of 2400×900 comes out as 1600×600, a factor of 2/3. After scrolling by 900 the button
    // lies at 800–900 across and 300–400 down, so in the image it covers about 533–600 and
    // 200–267. The point 540, 205 is just inside its corner and leads back to 810, 307.5; used
    // unscaled, it would miss.
    browser.manager.tab().page.resize({ width: 2400, height: 900 });
    await browser.read("scrollTo(0, 900)");
    const { caption, png } = await browser.screenshot();
    expect(caption).toContain("Görüntü 1600×600;");
    expect(colourAt(png, 540, 205)).toBe("ff0000");
    expect(await browser.call("click", { x: 540, y: 205 })).toContain('Tıklandı: button "Go".');
    expect(await browser.read("document.title")).toBe("hit");
  });

  test("a phone page that is zoomed out can be seen and clicked", async ({ browser, site }) => {
    await browser.open(site.add(marker));
    expect(await browser.call("viewport", { preset: "mobile" })).toMatch(
      /^Görünüm 390×820 \(mobil.*\nİstenen boyut/,
    );
    const facts =
      "[/Android/.test(navigator.userAgent), navigator.maxTouchPoints, visualViewport.scale < 0.5]";
    await expect.poll(() => browser.read(facts)).toEqual([true, 5, true]);
    const { caption, png } = await browser.screenshot();
    expect(caption).toContain("Görüntü 390×820;");
    // With no viewport tag, mobile layouts are commonly 980 px wide, so 390 px show them at about
    // 0.4. The button's corner at 800, 1200 then appears near 318, 478, just up and left of this
    // point.
    expect(colourAt(png, 324, 484)).toBe("ff0000");
    await browser.call("click", { ref: "e1" });
    expect(await browser.read("document.title")).toBe("hit");
    await browser.call("viewport", { preset: "desktop" });
    // Going back to the desktop preset must undo the phone's user agent, touch points and zoom, or
    // later calls would still meet a phone page.
    await expect.poll(() => browser.read(facts)).toEqual([false, 0, false]);
    const ordinary =
      "[innerWidth, /Headless/.test(navigator.userAgent), navigator.webdriver, matchMedia('(hover: hover)').matches]";
    expect(await browser.read(ordinary)).toEqual([1280, false, false, true]);
  });
});

describe("what is the person's", () => {
  test("sensitive fields are not filled in, and show no value", async ({ browser, site }) => {
    const report = await browser.open(
      site.add(`<input type="password" value="hunter2"><input autocomplete="cc-number" value="4111">
        <textarea name="iban">DE89</textarea><select name="card_exp_month"><option>01<option selected>02</select>`),
    );
    // The first two lines are skipped because the second has the page's address, whose digits
    // could match by chance. A selected month is a value too, so the select must not show its
    // choice.
    expect(report.split("\n").slice(2).join("\n")).not.toMatch(/hunter2|4111|DE89|seçili/);
    await expect(browser.call("type", { ref: "e2", text: "1" })).rejects.toThrow(
      "Bu bir kart bilgisi alanı.",
    );
    await expect(browser.call("select", { ref: "e4", option: "01" })).rejects.toThrow("ödeme veya hesap");
    await browser.call("click", { ref: "e1" });
    // Clicking into a password field is allowed, but keys are refused there, even Enter. Tab is
    // the exception, as it merely moves the focus on.
    await expect(browser.call("press_key", { key: "Enter" })).rejects.toThrow("Bu bir şifre alanı.");
    await browser.call("press_key", { key: "tab" });
    expect(await browser.read("document.activeElement.autocomplete")).toBe("cc-number");
  });

  // Each row has the name of the case, the HTML, the expression that reaches the inner element,
  // and a part of the expected refusal. An id such as "next" works as a global variable in the
  // page, so the expressions can start from it.
  test.for([
    ["a password field", '<input id="next" type="password">', "next", "şifre alanı"],
    [
      "a password field in a shadow root",
      '<p id="next"><span><template shadowrootmode="open"><input type="password"></template></span>',
      "next.firstChild.shadowRoot.firstChild",
      "şifre alanı",
    ],
    [
      "a frame of another origin",
      '<iframe id="next" src="data:text/html,<input>"></iframe>',
      "next",
      "içine bakılamayan",
    ],
    ["a captcha", '<div class="h-captcha"><input id="next"></div>', "next", "CAPTCHA"],
  ])(
    "nothing is typed when a field passes the focus on to %s",
    async ([, html, next, refusal], { browser, site }) => {
      // The first field is harmless, and its click handler moves the focus. A check of the named
      // element before the click would pass, so what has the focus must be checked again before
      // any text is sent.
      await browser.open(
        site.add(`<input onclick="${next}.focus()">${html}<script>oninput = () => (typed = true)</script>`),
      );
      await expect(browser.call("type", { ref: "e1", text: "a" })).rejects.toThrow(refusal);
      // This call names no element, so the refusal has to come from the focus that the previous
      // call left behind.
      await expect(browser.call("press_key", { key: "a" })).rejects.toThrow(refusal);
      expect(await browser.read("window.typed")).toBeUndefined();
    },
  );

  test("a captcha is pointed out and not touched; an invisible one does not count", async ({
    browser,
    site,
  }) => {
    const widget = (name: string) =>
      site.add(`<div class="${name}" style="height:80px"><button>Human</button></div>`);
    expect(await browser.open(widget("g-recaptcha"))).toMatch(/⚠ Sayfada bir CAPTCHA.*\n.*ajan tıklayamaz/);
    await expect(browser.call("click", { ref: "e1" })).rejects.toThrow("Ajanlar bunu çözemez");
    // Code could press the button just as well as a click, so running any is refused while the
    // page shows a captcha.
    await expect(browser.call("evaluate", { code: "1" })).rejects.toThrow("Ajanlar bunu çözemez");
    expect(await browser.open(widget("grecaptcha-badge"))).not.toContain("CAPTCHA");
  });

  test("what is typed during a hand-over reaches no tool's result, whatever the field is called", async ({
    browser,
    site,
  }) => {
    // The transparent caret keeps its blinking out of the screenshots compared below. Logging each
    // value gives the console tool something that it must hide.
    const field = '<input style="font:20px monospace;caret-color:transparent" oninput="console.log(value)">';
    await browser.open(
      site.add(
        `${field}<iframe src="${site.add(field, "b")}" style="position:fixed;top:100px;left:0"></iframe>`,
      ),
    );
    const { page } = browser.manager.tab();
    const type = async (inFrame: string, inPage: string) => {
      // The triple click selects what the field already holds, so the inserted text replaces it.
      // At y 125 the point is in the frame, which starts at 100, and at y 20 it is in the page's
      // own field.
      for (const [y, text] of [[125, inFrame] as const, [20, inPage] as const]) {
        await page.click({ x: 60, y }, "left", 3);
        await page.insertText(text);
      }
    };
    // Clicks reach another site's frame only once that has been drawn.
    const isFrameFocused = async () => {
      await page.click({ x: 60, y: 125 }, "left", 1);
      return page.runInEveryFrame("window !== top && document.activeElement.localName === 'input'");
    };
    await expect.poll(isFrameFocused).toContain(true);
    browser.manager.beginHandOver({ threadId: "thread", reason: "" });
    await type("Xanadu1", "Rosebud");
    browser.manager.endHandOver("thread");
    // The fields really hold the text. The checks that follow therefore prove that the tools hide
    // it, not that it was never typed.
    expect(await page.runInEveryFrame("document.querySelector('input').value")).toEqual([
      "Rosebud",
      "Xanadu1",
    ]);
    expect(await browser.call("snapshot")).not.toContain("Rosebud");
    expect(await browser.call("console")).not.toMatch(/Rosebud|Xanadu1/);
    expect(await browser.call("evaluate", { code: "document.querySelector('input').value" })).toBe(
      '"[gizli]"',
    );
    const before = await browser.screenshot();
    await type("Charles", "Citizen");
    // The new words have seven letters, like the ones before them, and the font is monospaced.
    // Masked fields thus give identical images, and any readable letter would make them differ.
    // The hiding outlasts the hand-over, since this text came after its end.
    expect((await browser.screenshot()).png.equals(before.png)).toBe(true);
    // The masking style must be gone once the picture is taken, so that the person goes on seeing
    // the field as the page made it.
    expect(await browser.read("document.querySelector('input').style.webkitTextSecurity")).toBe("");
  });
});
