// Another program on Windows: a red window at 100, 100 that measures 300 by 200. It ends when the window closes.
import koffi from "koffi";

/**
 * Koffi binds a function by its C declaration, and a call then waits on this thread until the
 * function returns.
 */
const user32 = koffi.load("user32.dll");
const create = user32.func(
  "intptr CreateWindowExW(uint, str16, str16, uint, int, int, int, int, intptr, intptr, intptr, intptr)",
);
const getMessage = user32.func("int GetMessageW(void *, intptr, uint, uint)");
const dispatch = user32.func("intptr DispatchMessageW(void *)");
const isWindow = user32.func("int IsWindow(intptr)");
const fill = user32.func("int FillRect(intptr, void *, intptr)");
/**
 * The colour is laid out as 0x00bbggrr, so the lowest byte is red.
 */
const red = koffi.load("gdi32.dll").func("intptr CreateSolidBrush(uint)")(0x0000ff);

/**
 * 0xcf0000 is the ordinary frame with title bar and system menu, and 0x10000000 makes the window
 * visible from the start.
 */
const visibleWithFrame = 0x10cf0000;
create(0, "STATIC", "Never shown", 0xcf0000, 0, 0, 300, 200, 0, 0, 0, 0);
const window = create(0, "STATIC", "Other program", visibleWithFrame, 100, 100, 300, 200, 0, 0, 0, 0);
const context = user32.func("intptr GetDC(intptr)")(window);
const message = Buffer.alloc(48);
// Nothing here posts a quit message, so IsWindow is what ends the loop once the window is
// destroyed.
while (isWindow(window) && getMessage(message, 0, 0, 0) > 0) {
  dispatch(message);
  fill(context, Int32Array.of(0, 0, 300, 200), red);
}
