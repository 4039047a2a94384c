/**
 * The functions of Windows that the desktop layer calls, by library: the result's type first, then the
 * parameters'. Handles and addresses are "intptr", which fits a number in a 64-bit process.
 * https://learn.microsoft.com/windows/win32/api/
 */
export const win32Functions = {
  advapi32: {
    RegDeleteKeyValueW: ["int", "intptr", "str16", "str16"],
    RegGetValueW: ["int", "intptr", "str16", "str16", "uint", "void *", "void *", "void *"],
    RegSetKeyValueW: ["int", "intptr", "str16", "str16", "uint", "void *", "uint"],
  },
  crypt32: {
    CryptProtectData: ["int", "void *", "void *", "void *", "void *", "void *", "uint", "void *"],
    CryptUnprotectData: ["int", "void *", "void *", "void *", "void *", "void *", "uint", "void *"],
  },
  gdi32: {
    BitBlt: ["int", "intptr", "int", "int", "int", "int", "intptr", "int", "int", "uint"],
    CreateCompatibleBitmap: ["intptr", "intptr", "int", "int"],
    CreateCompatibleDC: ["intptr", "intptr"],
    DeleteDC: ["int", "intptr"],
    DeleteObject: ["int", "intptr"],
    GetDeviceCaps: ["int", "intptr", "int"],
    GetDIBits: ["int", "intptr", "intptr", "uint", "uint", "void *", "void *", "uint"],
    SelectObject: ["intptr", "intptr", "intptr"],
  },
  kernel32: {
    GetDriveTypeW: ["uint", "str16"],
    GetUserDefaultUILanguage: ["uint16"],
    GlobalAlloc: ["intptr", "uint", "size_t"],
    GlobalFree: ["intptr", "intptr"],
    GlobalLock: ["intptr", "intptr"],
    GlobalSize: ["size_t", "intptr"],
    GlobalUnlock: ["int", "intptr"],
    LCIDToLocaleName: ["int", "uint", "void *", "int", "uint"],
    LocalFree: ["intptr", "intptr"],
    SetThreadExecutionState: ["uint", "uint"],
  },
  shell32: {
    Shell_NotifyIconW: ["int", "uint", "void *"],
    ShellExecuteW: ["intptr", "intptr", "str16", "str16", "str16", "str16", "int"],
    SHFileOperationW: ["int", "void *"],
  },
  user32: {
    AllowSetForegroundWindow: ["int", "int"],
    AppendMenuW: ["int", "intptr", "uint", "intptr", "str16"],
    CloseClipboard: ["int"],
    CreateIconFromResourceEx: ["intptr", "void *", "uint", "int", "uint", "int", "int", "uint"],
    CreatePopupMenu: ["intptr"],
    CreateWindowExW: [
      "intptr",
      "uint",
      "str16",
      "str16",
      "uint",
      "int",
      "int",
      "int",
      "int",
      "intptr",
      "intptr",
      "intptr",
      "void *",
    ],
    DefWindowProcW: ["intptr", "intptr", "uint", "intptr", "intptr"],
    DestroyIcon: ["int", "intptr"],
    DestroyMenu: ["int", "intptr"],
    DestroyWindow: ["int", "intptr"],
    DispatchMessageW: ["intptr", "void *"],
    EmptyClipboard: ["int"],
    EndMenu: ["int"],
    EnumClipboardFormats: ["uint", "uint"],
    FindWindowExW: ["intptr", "intptr", "intptr", "str16", "str16"],
    GetClipboardData: ["intptr", "uint"],
    GetClipboardOwner: ["intptr"],
    GetCursorPos: ["int", "void *"],
    GetDC: ["intptr", "intptr"],
    GetForegroundWindow: ["intptr"],
    GetMonitorInfoW: ["int", "intptr", "void *"],
    GetSystemMetrics: ["int", "int"],
    GetWindowLongPtrW: ["intptr", "intptr", "int"],
    GetWindowRect: ["int", "intptr", "void *"],
    GetWindowThreadProcessId: ["uint", "intptr", "void *"],
    IsIconic: ["int", "intptr"],
    IsWindowVisible: ["int", "intptr"],
    LoadIconW: ["intptr", "intptr", "intptr"],
    MonitorFromRect: ["intptr", "void *", "uint"],
    MsgWaitForMultipleObjects: ["uint", "uint", "void *", "int", "uint", "uint"],
    OpenClipboard: ["int", "intptr"],
    PeekMessageW: ["int", "void *", "intptr", "uint", "uint", "uint"],
    PostMessageW: ["int", "intptr", "uint", "intptr", "intptr"],
    RegisterHotKey: ["int", "intptr", "int", "uint", "uint"],
    RegisterWindowMessageW: ["uint", "str16"],
    ReleaseDC: ["int", "intptr", "intptr"],
    SendMessageTimeoutW: ["intptr", "intptr", "uint", "intptr", "intptr", "uint", "uint", "void *"],
    SetClipboardData: ["intptr", "uint", "intptr"],
    SetForegroundWindow: ["int", "intptr"],
    SetWindowLongPtrW: ["intptr", "intptr", "int", "intptr"],
    SetWindowPos: ["int", "intptr", "intptr", "int", "int", "int", "int", "uint"],
    ShowWindow: ["int", "intptr", "int"],
    TrackPopupMenu: ["int", "intptr", "uint", "int", "int", "int", "intptr", "void *"],
    UnregisterHotKey: ["int", "intptr", "int"],
    VkKeyScanW: ["int16", "uint16"],
  },
} as const;

/**
 * The table's "as const" keeps each type as a literal such as "str16". Widened to string, the
 * parameters would all fall through to number in Value.
 */
type Libraries = typeof win32Functions;
/**
 * Merges the libraries into one set keyed by function name alone. bindFunctions walks the table
 * itself, so a library added there is bound at run time, but its functions have a type only once
 * it is joined in here too.
 */
type Signatures = Libraries["advapi32"] &
  Libraries["crypt32"] &
  Libraries["gdi32"] &
  Libraries["kernel32"] &
  Libraries["shell32"] &
  Libraries["user32"];

/**
 * What a caller passes for a declared type. Text and buffers may be null, which becomes a null
 * pointer; whatever is left, such as "intptr", "size_t" or "uint", is a number. An address held as
 * a number therefore needs "intptr" in the table, while "void *" takes a buffer that Windows reads
 * or fills.
 */
type Value<Type> = Type extends "str16"
  ? string | null
  : Type extends "void *"
    ? ArrayBufferView | null
    : number;
/**
 * Mapping over a tuple gives a tuple, so the number and order of the parameters are kept and a
 * call with one too few does not compile.
 */
type Values<Types> = { [Index in keyof Types]: Value<Types[Index]> };
/**
 * Drops the first entry, the result's type, and maps the rest. GetDriveTypeW, declared as ["uint",
 * "str16"], takes one string or null, and CloseClipboard, declared as ["int"], takes nothing.
 */
type Arguments<Signature> = Signature extends readonly [unknown, ...infer Types] ? Values<Types> : never;

/** Each of them returns a number. */
export type Win32Calls<Result = number> = {
  readonly [Name in keyof Signatures]: (...args: Arguments<Signatures[Name]>) => Result;
};

/** Builds the calls from a function that binds one of them. */
export function bindFunctions<Result>(
  bind: (library: string, name: string, signature: readonly string[]) => (...args: unknown[]) => Result,
): Win32Calls<Result> {
  // Calls bind once for each function, right away and not at its first use. For GetDC that is
  // bind("user32", "GetDC", ["intptr", "intptr"]), and what it returns becomes the property GetDC.
  // A binder may use the name alone, as the message window does to forward calls to its thread.
  const bound = Object.entries(win32Functions).flatMap(([library, functions]) =>
    Object.entries(functions).map(([name, signature]) => [name, bind(library, name, signature)]),
  );
  // The library's name is gone here, so a function name must occur once in the whole table: of
  // two, the later would win. fromEntries returns any for these pairs, so the compiler does not
  // check them against Win32Calls.
  return Object.fromEntries(bound);
}
