import { FitAddon } from "@xterm/addon-fit";
import { Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { isDarkScheme, onColorSchemeChange } from "../../base/state/appearance.ts";
import { getPreferences, onPreferencesChange } from "../../base/state/preferences.ts";
import { codeFontFamily } from "../code-font.ts";
import { terminalThemes } from "./terminal-themes.ts";

export interface EmulatorEvents {
  onInput(data: string): void;
  onResize(columns: number, rows: number): void;
  /** Output arrives faster than it is drawn, or no longer does. */
  onBacklog(isBehind: boolean): void;
}

/** The screen of one session. It takes output before it is attached to the page. */
export interface Emulator {
  attach(element: HTMLElement): void;
  write(data: string): void;
  focus(): void;
  dispose(): void;
}

/** Output that waits longer counts as a backlog. What waits is still drawn after Ctrl+C has ended the program. */
const maxWaitMs = 30;

export function createEmulator({ onInput, onResize, onBacklog }: EmulatorEvents): Emulator {
  const terminal = new Terminal({ fontFamily: codeFontFamily(), cursorBlink: true, ...changingOptions() });
  const fitAddon = new FitAddon();
  terminal.loadAddon(fitAddon);
  terminal.onData(onInput);
  terminal.attachCustomKeyEventHandler((event) => {
    // Ctrl+C belongs to the shell, so terminals copy with Ctrl+Shift+C.
    const isCopy = event.ctrlKey && event.shiftKey && event.code === "KeyC" && terminal.hasSelection();
    if (!isCopy) return true;
    event.preventDefault();
    if (event.type === "keydown") void copyToClipboard(terminal.getSelection());
    return false;
  });

  /** When each piece arrived that is not yet parsed. */
  const arrivals: number[] = [];
  let isBehind = false;
  const onParsed = () => {
    arrivals.shift();
    const [oldest] = arrivals;
    const wasBehind = isBehind;
    isBehind = oldest !== undefined && performance.now() - oldest > maxWaitMs;
    if (isBehind !== wasBehind) onBacklog(isBehind);
  };

  let frame = 0;
  const fitSoon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      // A hidden terminal has no size; fitting it would rewrap its output to nothing.
      if (!terminal.element?.checkVisibility()) return;
      fitAddon.fit();
      onResize(terminal.cols, terminal.rows);
    });
  };
  const applyOptions = () => {
    terminal.options = changingOptions();
    fitSoon();
  };
  const sizes = new ResizeObserver(fitSoon);
  const subscriptions = [onColorSchemeChange(applyOptions), onPreferencesChange(applyOptions)];

  return {
    attach(element) {
      terminal.open(element);
      sizes.observe(element);
    },
    write(data) {
      arrivals.push(performance.now());
      terminal.write(data, onParsed);
    },
    focus: () => terminal.focus(),
    dispose() {
      for (const unsubscribe of subscriptions) unsubscribe();
      sizes.disconnect();
      cancelAnimationFrame(frame);
      terminal.dispose();
    },
  };
}

function changingOptions() {
  const { terminalFontSize: fontSize, terminalScrollback: scrollback } = getPreferences();
  return { fontSize, scrollback, theme: isDarkScheme() ? terminalThemes.dark : terminalThemes.light };
}
