/** Tells the model about the script API, at the end of the tool's description. */
export const computerScriptGuide = `Write the body of an async function: top-level await works, and you return a JSON value to see it.
Available:
- await apps() lists the running apps and their windows; await open("app name or address") opens one.
- const w = await app("Safari", windowNumber?) gives a window. All its methods are async:
  w.find(query) returns all matches; w.findOne(query) the first, or throws; w.waitFor(query, {timeout}) waits for one; w.waitUntilGone(query).
  A query is a text or regular expression (matched against label or value) or {role, label, value, text, action, enabled, focused}, e.g. {role: "Button", label: /Save/i, action: "Press"}.
  An element has id, role, label, value, actions, enabled, focused, depth and frame [x, y, width, height].
  w.elements() returns all elements; w.tree() the numbered tree as text.
  w.navigate(element) clicks a link, tab or menu entry that loads another page, waits until the title changes and the page settles, and returns the new title; w.title().
  w.go("https://…") loads a web address through a browser window's address bar: no Return approval needed, and the fastest way to a known page.
  w.click(target), w.doubleClick(target), w.rightClick(target): the target is an element, its number or {x, y}.
  w.setValue(element, text); w.type(text, element?); w.paste(text, element?) for long or multi-line text at once; w.selectText(element, text) selects part of a field, all of it with an empty text.
  w.key(chord), e.g. "cmd+l", "return", "tab", "escape", "down", "cmd+shift+g"; w.scroll("up" | "down" | "left" | "right", lines, element?).
  w.menu("File", "Export…") runs a menu command; w.menuItems("File") lists one level (title, enabled, shortcut, submenu).
  w.perform(element, action) for an element action such as "ShowMenu" or "Expand"; w.drag({x, y}, {x, y}); w.activate().
  w.screenshot() adds a picture of the window to the result and returns its size.
- await sleep(ms); log(...values).
Every action already waits until the window stops changing (up to 5 s while a page loads), so add no sleeps after clicks; element ids stay the same while the element is on screen.
Coordinates are window pixels of the latest screenshot of that window (window points when there is none); element frames use the same units.
The script runs in a sandbox with no file, network or process access. Steps that could send, close or delete something may stop for the person's approval; a declined step throws.`;
