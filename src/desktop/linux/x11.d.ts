// The package has no types. These are the requests that are used here; a window, an atom and any
// other thing on the server is a number.
declare module "x11" {
  import type { EventEmitter } from "node:events";

  /** Returns true for an error that needs no further handling. */
  type Reply<Value> = (error: Error | null | undefined, value: Value) => boolean;

  interface Display {
    readonly client: Client;
    /**
     * Each screen has its own root, the ancestor of all windows on it.
     */
    readonly screen: readonly { readonly root: number; readonly root_depth: number }[];
    /**
     * Both ends of the range count: keycodes 8 to 255 are 248 keys, which is the `count` to ask
     * GetKeyboardMapping for.
     */
    readonly min_keycode: number;
    readonly max_keycode: number;
  }

  // Requests are only sent by these calls; the server handles them later, in the order of this
  // connection. Between two connections there is no such order without a round trip.
  interface Client extends EventEmitter {
    /**
     * Chosen on this side without a round trip, so requests that name the new id can follow at
     * once.
     */
    AllocID(): number;
    terminate(): void;
    require(extension: "res", reply: Reply<ClientList>): void;
    require(extension: "randr", reply: Reply<Monitors>): void;
    require(extension: "xtest", reply: Reply<FakeInput>): void;
    require(extension: "xkb", reply: Reply<KeyboardExtension>): void;

    /**
     * With `onlyIfExists`, a name that the server doesn't know gives 0 instead of a new atom.
     */
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void;
    /**
     * `offset` and `length` count units of 32 bits, whatever the format of the property: a length
     * of 1 reads at most 4 bytes.
     */
    GetProperty(
      isDeleted: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<Property>,
    ): void;
    /**
     * Mode 0 replaces the value, 1 puts the data before it and 2 after it. For the last two,
     * `type` and `bits` must match what is there.
     */
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      bits: 8 | 16 | 32,
      data: readonly number[] | Buffer,
    ): void;
    DeleteProperty(window: number, name: number): void;

    /**
     * The window starts unmapped, at a position relative to its parent. A depth, class or visual
     * of 0 is copied from the parent. Width and height must be at least 1.
     */
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      values: WindowValues,
    ): void;
    /**
     * A new event mask replaces the one that this client had on the window; it doesn't add to it.
     * Masks of other clients stay as they are.
     */
    ChangeWindowAttributes(window: number, values: WindowValues): void;
    /**
     * The position is relative to the new parent. A mapped window is unmapped first and mapped
     * again afterwards.
     */
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    DestroyWindow(window: number): void;
    /**
     * A mapped window can be seen only if all its ancestors are mapped too.
     */
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    GetGeometry(window: number, reply: Reply<Geometry>): void;
    ConfigureWindow(window: number, place: Rectangle): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      reply: Reply<{ readonly destX: number; readonly destY: number }>,
    ): void;
    GetImage(
      format: number,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      reply: Reply<{ readonly depth: number; readonly data: Buffer }>,
    ): void;
    /**
     * `destination` receives the message and `window` is what it is about; they differ when a
     * window manager is addressed through the root. Five values of 32 bits fit.
     */
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      bits: 32,
      data: readonly number[],
    ): void;
    SendEvent(destination: number, propagate: number, mask: number, event: Record<string, unknown>): void;

    GetSelectionOwner(selection: number, reply: Reply<number>): void;
    /**
     * The server silently ignores a time older than the last change of owner, so success shows
     * only in GetSelectionOwner.
     */
    SetSelectionOwner(owner: number, selection: number, time: number): void;
    /**
     * The outcome arrives as a SelectionNotify event, with property 0 if the owner refused.
     */
    ConvertSelection(
      requestor: number,
      selection: number,
      target: number,
      property: number,
      time: number,
    ): void;
    GetInputFocus(reply: Reply<{ readonly focus: number }>): void;
    SetInputFocus(window: number, revertTo: number): void;
    QueryPointer(window: number, reply: Reply<{ readonly rootX: number; readonly rootY: number }>): void;
    GetKeyboardMapping(first: number, count: number, reply: Reply<readonly (readonly number[])[]>): void;
    GetModifierMapping(reply: Reply<readonly (readonly number[])[]>): void;
    /**
     * Modifiers must match exactly: the same key with Caps Lock on is another combination and
     * needs its own grab.
     */
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      key: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<undefined>,
    ): void;
    /**
     * Takes the key before the modifiers, the reverse of GrabKey. All are numbers, so the compiler
     * doesn't notice a swap.
     */
    UngrabKey(window: number, key: number, modifiers: number): void;
    /** Both grabs reply with 0 when they have succeeded. */
    GrabKeyboard(
      window: number,
      ownerEvents: number,
      time: number,
      pointerMode: number,
      keyboardMode: number,
      reply: Reply<number>,
    ): void;
    GrabPointer(
      window: number,
      ownerEvents: number,
      eventMask: number,
      pointerMode: number,
      keyboardMode: number,
      confineTo: number,
      cursor: number,
      time: number,
      reply: Reply<number>,
    ): void;
    UngrabKeyboard(time: number): void;
    UngrabPointer(time: number): void;

    OpenFont(id: number, name: string): void;
    CloseFont(font: number): void;
    CreateGlyphCursor(
      id: number,
      font: number,
      maskFont: number,
      glyph: number,
      maskGlyph: number,
      foreground: Colour,
      background: Colour,
    ): void;
    FreeCursor(cursor: number): void;
  }

  /** The events that are used here. */
  type X11Event =
    | {
        readonly name: "CreateNotify";
        readonly wid: number;
        readonly x: number;
        readonly y: number;
        readonly overrideRedirect: boolean;
        readonly width: number;
        readonly height: number;
      }
    | KeyEvent<"KeyPress">
    | KeyEvent<"KeyRelease">
    /** `keycode` is the button. */
    | PointerEvent<"ButtonPress">
    | PointerEvent<"ButtonRelease">
    | PointerEvent<"MotionNotify">
    | { readonly name: "ReparentNotify"; readonly wid: number; readonly parent: number }
    | { readonly name: "DestroyNotify"; readonly wid: number }
    | { readonly name: "MapNotify"; readonly wid: number }
    | { readonly name: "SelectionClear"; readonly owner: number; readonly selection: number }
    | {
        readonly name: "SelectionRequest";
        readonly owner: number;
        readonly requestor: number;
        readonly selection: number;
        readonly target: number;
        /**
         * Where the owner has to store the converted value, on the window `requestor`.
         */
        readonly property: number;
        readonly time: number;
      }
    | { readonly name: "SelectionNotify"; readonly requestor: number; readonly property: number }
    /** State 0 is a new value. */
    | { readonly name: "PropertyNotify"; readonly wid: number; readonly atom: number; readonly state: number }
    | { readonly name: "MappingNotify" };

  interface KeyEvent<Name> {
    readonly name: Name;
    readonly keycode: number;
    readonly buttons: number;
    /**
     * Milliseconds on the server's clock, which starts again from 0 after about 49.7 days. It
     * can't be compared with Date.now().
     */
    readonly time: number;
  }

  interface PointerEvent<Name> {
    readonly name: Name;
    readonly keycode: number;
    readonly rootx: number;
    readonly rooty: number;
  }

  interface WindowValues {
    readonly eventMask?: number;
    /**
     * A number here, 1 for true, though the CreateNotify event reports the same attribute as a
     * boolean.
     */
    readonly overrideRedirect?: number;
    readonly backgroundPixel?: number;
  }

  interface ClientList {
    readonly ClientIdMask: { readonly LocalClientPID: number };
    QueryClientIds(
      wanted: readonly { readonly client: number; readonly mask: number }[],
      reply: Reply<readonly { readonly value: readonly number[] }[]>,
    ): void;
  }

  interface Monitors {
    GetScreenResourcesCurrent(window: number, reply: Reply<{ readonly crtcs: readonly number[] }>): void;
    /**
     * A disabled one has a width and height of 0 and no outputs.
     */
    GetCrtcInfo(crtc: number, time: number, reply: Reply<Monitor>): void;
    /**
     * Replies with 0 when no output is primary; otherwise the number can be looked up in `output`
     * of the monitors.
     */
    GetOutputPrimary(window: number, reply: Reply<number>): void;
  }

  interface Rectangle {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  }

  interface Monitor extends Rectangle {
    readonly output: readonly number[];
  }

  interface Geometry {
    readonly depth: number;
    readonly xPos: number;
    readonly yPos: number;
    readonly width: number;
    readonly height: number;
  }

  interface Property {
    /**
     * This is 0, with empty data, when the window doesn't have the property.
     */
    readonly type: number;
    /** Bits for each element. */
    readonly format: 8 | 16 | 32;
    readonly data: Buffer;
  }

  interface Colour {
    /**
     * Each channel has 16 bits, so full intensity is 65535, not 255.
     */
    readonly R: number;
    readonly G: number;
    readonly B: number;
  }

  interface FakeInput {
    /**
     * `type` decides whether `code` is a key or a button; the position matters only for pointer
     * motion.
     */
    FakeInput(type: number, code: number, delayMs: number, root: number, x: number, y: number): void;
  }

  interface KeyboardExtension {
    readonly UseCoreKbd: number;
    GetState(device: number, reply: Reply<{ readonly group: number; readonly mods: number }>): void;
  }

  export function createClient(
    options: {
      readonly display: string;
      /** Turns off shared memory for images, which needs a special kind of connection. */
      readonly shm: false;
      readonly auth?: { readonly name: string; readonly data: string };
    },
    reply: (error: Error | undefined, display: Display) => void,
  ): Client;
}
