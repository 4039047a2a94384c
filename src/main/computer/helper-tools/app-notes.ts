/*
 * Holds the advice that goes to the model for well-known applications, keyed by macOS bundle id or
 * by program name. The lookup lowers the running application's id and compares it with the keys as
 * they stand, so a key with a capital letter would never match. Row order decides when two rows
 * fit. The row object itself marks what a session has been given: programs in one row share a
 * single showing, while the same text in two rows, as for Chromium browsers and Safari on macOS,
 * can appear twice.
 */
import { chromiumBundles, chromiumPrograms, firefoxPrograms } from "./browsers.ts";

/** Matched against the bundle id or program name, in lower case. */
interface AppNote {
  /**
   * Whole ids, compared for equality. Both key lists are optional and count as empty when left
   * out, so a row with neither would never match.
   */
  readonly exactly?: readonly string[];
  /**
   * Prefixes of the id: "com.google.chrome" also takes in "com.google.chrome.beta". A short prefix
   * placed early can therefore hide a more exact row further down.
   */
  readonly beginsWith?: readonly string[];
  /**
   * Shown to the model after "About <name>: ", as one line of text ahead of the tool's result.
   */
  readonly note: string;
}

/**
 * Used by the rows with macOS bundle ids, hence the cmd keys and the WebArea role. Two rows share
 * it, so a change here reaches both the Chromium browsers and Safari.
 */
const macBrowser =
  "The page's content lies under the WebArea element. Load a known address with w.go(url) (or key cmd+l, type it, key return) rather than through menus. The window title is the page title. cmd+t opens a new tab, cmd+[ goes back, cmd+r reloads.";
/**
 * Used by the rows with program names. Firefox gets it as it stands, while the Chromium row
 * appends its tab, back and reload keys after a space, so the text has to end as a finished
 * sentence.
 */
const otherBrowser =
  "The page's content lies under the Document element. Load a known address with w.go(url) (or key ctrl+l, type it, key return) rather than through menus. The window title is the page title.";
/**
 * Shared by the row with the macOS bundle id and the row with the program names, so it names no
 * shortcut that exists on one platform only.
 */
const whatsApp =
  "Find a chat through the search field above the chat list. The message box is the text area at the bottom. Return sends, so press it only when the person asked you to send that message to that chat.";
/**
 * Closes the notes of several chat applications, so that the warning reads the same in each. It is
 * advice to the model; nothing in this table holds back the key.
 */
const returnSends = "Return in the message box sends; press it only when the person asked you to send.";

/** How to work in well-known applications. The first row that matches counts. */
export const appNotes: readonly AppNote[] = [
  {
    exactly: ["com.apple.calculator"],
    note: "Type the expression with keys (digits, + - * / and the decimal point), then Return or = for the result; escape clears. The result is the display text at the top: read it after the last key.",
  },
  {
    exactly: ["dev.vespin.desktop"],
    note: `The launcher lists browser profiles, each row with an Open button. Opening one starts its own Chromium app (bundle dev.vespin.core); continue there. At Chromium's "Who's using Chromium?" choose the account that the person named; never sign in.`,
  },
  { beginsWith: chromiumBundles, note: macBrowser },
  { exactly: ["com.apple.safari"], note: macBrowser },
  { exactly: ["net.whatsapp.whatsapp"], note: whatsApp },
  {
    exactly: ["ru.keepcoder.telegram"],
    beginsWith: ["org.telegram"],
    note: `Search chats with the field above the chat list. ${returnSends}`,
  },
  { exactly: ["com.tinyspeck.slackmacgap"], note: `cmd+k jumps to a channel or person. ${returnSends}` },
  {
    exactly: ["notion.id"],
    note: "cmd+p searches pages. Text is edited in place. There is no Save: changes save themselves.",
  },
  {
    exactly: ["com.apple.textedit"],
    note: 'It may open with an Open dialog and no document; make one with w.menu("File", "New") (in Turkish "Dosya", "Yeni"). Before saving a .txt, choose Format › Make Plain Text (cmd+shift+t). Save with cmd+s, set the name field, press cmd+shift+g to type a folder path, then Return. To edit a file, open it by its path with open() and use setValue, or selectText and type.',
  },
  {
    exactly: ["com.apple.finder"],
    note: "Go › Go to Folder… (cmd+shift+g) opens a path. Prefer the file tools for reading or moving files.",
  },
  {
    exactly: ["com.apple.notes"],
    note: "cmd+n makes a new note, whose first line is its title. Notes save themselves. cmd+f searches the note list.",
  },
  {
    exactly: ["com.apple.mail"],
    note: "cmd+n starts a new message; To, Subject and the body are separate fields. Send (cmd+shift+d or the Send button) only when the person asked you to.",
  },
  { exactly: ["com.apple.mobilesms"], note: `Choose the conversation in the list. ${returnSends}` },
  {
    beginsWith: ["com.apple.systempreferences", "com.apple.settings"],
    note: "Open a pane with an x-apple.systempreferences: address or with the search field at the top left. Never change privacy or security switches.",
  },
  {
    exactly: ["com.apple.music", "com.spotify.client"],
    note: "Space plays or pauses; cmd+right and cmd+left go to the next and the previous track. The search field finds songs.",
  },
  {
    exactly: ["calculatorapp"],
    note: 'Type the expression with keys, then return or = for the result; escape clears. The result is the display element (labelled like "Display is 15.000" or "Görüntülenen değer 15.000"): read it after the last key.',
  },
  {
    exactly: ["notepad"],
    note: "The text is the Document element; set it with setValue. It has tabs: ctrl+n opens a new one. ctrl+s saves; for a new file, type the full path into the file name box of the Save as dialog and press return. The menus are File, Edit and View (Dosya, Düzenle, Görünüm).",
  },
  {
    exactly: chromiumPrograms,
    note: `${otherBrowser} ctrl+t opens a new tab, alt+left goes back, f5 reloads.`,
  },
  { exactly: firefoxPrograms, note: otherBrowser },
  {
    exactly: ["explorer"],
    note: "ctrl+l focuses the address bar: type a folder path and press return. Prefer the file tools or PowerShell for reading, moving or copying files.",
  },
  {
    exactly: ["winword", "excel", "powerpnt", "onenote"],
    note: "The ribbon tabs (Home/Giriş, Insert/Ekle…) are TabItems; their buttons are listed after you select the tab. ctrl+s saves, f12 is Save As. Excel cells are DataItems named by their address (A1).",
  },
  {
    exactly: ["olk", "outlook"],
    note: "ctrl+n starts a new message; To, Subject and the body are separate fields. Send (ctrl+enter or the Send button) only when the person asked you to.",
  },
  { exactly: ["whatsapp", "whatsapp.root"], note: whatsApp },
  {
    exactly: ["ms-teams", "teams"],
    note: `ctrl+e searches, ctrl+g goes to a person or channel. ${returnSends}`,
  },
  {
    exactly: ["systemsettings"],
    note: "Open a page with an ms-settings: address or with the search box at the top left. Never change privacy, security or account settings.",
  },
];
