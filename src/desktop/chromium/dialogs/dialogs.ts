import { callAsText, expression } from "../../../shared/call-as-text.ts";
import { localeInfo } from "../../../shared/texts/locales.ts";
import { currentLocale } from "../../../shared/texts/translate.ts";
import type { DesktopWindow, PageHost, PageTransport } from "../../desktop.ts";
import type { ChromiumShell } from "../chromium-shell.ts";
import type { ChromiumWindow } from "../chromium-window.ts";
import { dialogBackgrounds, dialogStyle } from "./dialog-style.ts";
import { createElement } from "./page-elements.ts";

/** The API that every dialog's page gets. */
export interface DialogPage {
  /** Returns the data that the dialog was opened with. */
  question(): Promise<unknown>;
  /** Shows the dialog, sized to its content. */
  show(height: number): void;
  answer(value: unknown): void;
  ask(name: string, ...args: readonly unknown[]): Promise<unknown>;
}

export interface DialogOptions {
  readonly window: DesktopWindow | undefined;
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly question: unknown;
  /** Further functions that the page may call, by name. */
  readonly calls?: Readonly<
    Record<string, (dialog: DesktopWindow, ...args: readonly unknown[]) => Promise<unknown>>
  >;
}

interface OpenDialog extends DialogOptions {
  answer(value: unknown): void;
}

/**
 * One kind of dialog. Each is a separate window with its own origin, so that no application page can reach or
 * answer it. Its program goes into the page as text; see `callAsText`.
 */
export class DialogKind {
  private readonly name: string;
  private readonly shell: ChromiumShell;
  private readonly host: PageHost;
  private readonly open = new Map<DesktopWindow, OpenDialog>();

  constructor(
    shell: ChromiumShell,
    name: string,
    program: (page: DialogPage, create: typeof createElement) => void,
  ) {
    this.shell = shell;
    this.name = name;
    this.host = {
      serve: async () => ({ status: 200, headers, body: Buffer.from(document()) }),
      answer: async ({ window, channel, args, isMainFrame }) => {
        const dialog = isMainFrame ? this.open.get(window) : undefined;
        return dialog && this.handleMessage(window as ChromiumWindow, dialog, channel, args);
      },
      receive: () => {},
      bridgeScript: `${callAsText(runDialog, expression("transport"), program, createElement)};`,
      grantedPermissions: [],
    };
  }

  /** Returns the page's result, or undefined when the dialog is closed in another way. */
  ask(options: DialogOptions): Promise<unknown> {
    const { title, width, height } = options;
    const parent = this.shell.findWindow(options.window);
    // Some window managers, such as Openbox 3.6, hide the dialogs of a window with it.
    if (parent?.isMinimised) parent.restore();
    const dialog = this.shell.createDialog(
      {
        title,
        width,
        height,
        background: dialogBackgrounds[this.shell.colourScheme],
        isMinimisable: false,
        canBeFullScreen: false,
        address: `shell-dialog://${this.name}/`,
      },
      this.host,
      parent,
    );
    return new Promise((answer) => {
      this.open.set(dialog, { ...options, answer });
      dialog.on("closed", () => {
        this.open.delete(dialog);
        answer(undefined);
      });
    });
  }

  private async handleMessage(
    window: ChromiumWindow,
    dialog: OpenDialog,
    channel: string,
    args: readonly unknown[],
  ): Promise<unknown> {
    if (channel === "question") return dialog.question;
    if (channel === "show") {
      window.resize(dialog.width, Number(args[0]));
      window.focus();
    } else if (channel === "answer") {
      dialog.answer(args[0]);
      window.destroy();
    }
    const { calls = {} } = dialog;
    return Object.hasOwn(calls, channel) ? calls[channel]?.(window, ...args) : undefined;
  }
}

const headers = {
  "content-type": "text/html; charset=utf-8",
  "content-security-policy":
    "default-src 'none'; style-src 'unsafe-inline'; img-src data:; connect-src 'self'; frame-ancestors 'none'",
};

function document(): string {
  const { bcp47, direction } = localeInfo[currentLocale()];
  return `<!doctype html><html lang="${bcp47}" dir="${direction}"><style>${dialogStyle}</style><body></body></html>`;
}

function runDialog(
  transport: PageTransport,
  program: (page: DialogPage, create: typeof createElement) => void,
  create: typeof createElement,
): void {
  // Chromium 150 treats the next press of a key as a repeat if it has missed the key-up, so the dialog stays
  // open until the key is released.
  let isKeyDown = false;
  let leave: (() => void) | undefined;
  const onKey = ({ type }: Event) => {
    isKeyDown = type === "keydown";
    if (!isKeyDown) leave?.();
  };
  for (const type of ["keydown", "keyup", "blur"]) window.addEventListener(type, onKey, true);
  const page: DialogPage = {
    question: () => transport.request("question", []),
    show: (height) => void transport.request("show", [height]),
    answer: (value) => {
      leave ??= () => void transport.request("answer", [value]);
      if (!isKeyDown) leave();
    },
    ask: (name, ...args) => transport.request(name, args),
  };
  window.addEventListener("DOMContentLoaded", () => program(page, create));
}
