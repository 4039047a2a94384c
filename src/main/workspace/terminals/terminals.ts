import { randomUUID } from "node:crypto";
import type { IPty } from "@lydell/node-pty";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import { canExecute, findProgram } from "../../../shared/node/find-program.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import { terminalShellCommand } from "../../../shared/system/shell-commands.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { requireFolder } from "../files/file-errors.ts";
import { endSession } from "./end-session.ts";
import { parseEnvironment } from "./parse-environment.ts";
import { runsSomething } from "./runs-something.ts";

export interface TerminalOptions {
  /** Pushes terminal output to every window. */
  readonly emit: (message: UpdateMessage) => void;
  readonly prefs: () => Pick<Preferences, "terminalShell" | "terminalEnv">;
  /** Whether a window is lagging, so that terminal output has to wait. */
  readonly areWindowsBehind: () => boolean;
}

interface Terminal {
  readonly pty: IPty;
  readonly shell: string;
  /** The id of the window that opened it; no other window can use it. */
  readonly owner: number;
  /** Written since the last push: the pieces that are complete, and the one that grows. */
  readonly pieces: string[];
  output: string;
  pushTimer?: NodeJS.Timeout;
  /** Its window has not yet drawn what it was sent. */
  isHeld?: boolean;
  /** The next output is probably the echo of a key, which must not wait for more. */
  expectsEcho?: boolean;
}

const pushDelayMs = 16;
/** Longer texts are slow to allocate, and the emulator takes no key while it parses one. */
const pieceLength = 40 * 1024;
/** Output is pushed at this many pieces, or else the program waits. */
const mostPieces = 8;
/** The kernel keeps them in 16 bits. */
const mostCells = 65_535;

/** The shells in which the person works. They end with the application. */
export class Terminals {
  private readonly options: TerminalOptions;
  private readonly terminals = new Map<string, Terminal>();
  private readonly endings = new Set<Promise<void>>();

  constructor(options: TerminalOptions) {
    this.options = options;
  }

  /** Returns the terminal's id. */
  async create(folder: string, owner: number): Promise<string> {
    const { terminalShell, terminalEnv } = this.options.prefs();
    const { file, args } = terminalShellCommand({
      platform: process.platform,
      env: process.env,
      preferred: terminalShell,
    });
    const program = await findShell(file);
    // The shell itself would fail silently.
    await requireFolder(folder);
    // It takes a while to load, and many never open a terminal.
    const { spawn } = await import("@lydell/node-pty");
    const pty = spawn(program, [...args], {
      name: "xterm-256color",
      cols: 100,
      rows: 24,
      cwd: folder,
      env: {
        ...process.env,
        ...parseEnvironment(terminalEnv),
        TERM: "xterm-256color",
        COLORTERM: "truecolor",
        TERM_PROGRAM: "Tavrino",
      },
    });
    const id = randomUUID();
    const terminal: Terminal = { pty, shell: file, owner, pieces: [], output: "" };
    this.terminals.set(id, terminal);
    pty.onData((data) => {
      terminal.output += data;
      if (terminal.output.length >= pieceLength) {
        terminal.pieces.push(terminal.output);
        terminal.output = "";
      }
      const isFull = terminal.pieces.length >= mostPieces;
      // What piles up for a window that can't follow is still shown after Ctrl+C.
      if (isFull || terminal.isHeld) pty.pause();
      if (isFull || terminal.expectsEcho) this.pushWhenWanted(id, terminal);
      else this.schedulePush(id, terminal);
      terminal.expectsEcho = false;
    });
    pty.onExit(({ exitCode, signal }) => {
      this.push(id, terminal);
      this.terminals.delete(id);
      this.options.emit({ type: "term-exit", id, code: exitCode || (signal ? 128 + signal : 0) });
    });
    return id;
  }

  /** Whether something else than its shell runs in it. */
  async isBusy(id: string): Promise<boolean> {
    const terminal = this.terminals.get(id);
    return terminal !== undefined && runsSomething(terminal.pty, terminal.shell);
  }

  write(id: string, text: string): void {
    const terminal = this.terminals.get(id);
    if (!terminal) return;
    terminal.expectsEcho = true;
    terminal.pty.write(text);
  }

  hold(id: string, isHeld: boolean): void {
    const terminal = this.terminals.get(id);
    if (!terminal) return;
    terminal.isHeld = isHeld;
    if (!isHeld) this.pushWhenWanted(id, terminal);
  }

  resize(id: string, columns: number, rows: number): void {
    if (!(columns > 1 && rows > 1)) return;
    const cells = (count: number) => Math.max(2, Math.min(Math.floor(count), mostCells));
    this.terminals.get(id)?.pty.resize(cells(columns), cells(rows));
  }

  /** Returns false if there is no such terminal. */
  kill(id: string): boolean {
    const terminal = this.terminals.get(id);
    if (!terminal) return false;
    this.terminals.delete(id);
    if (process.platform === "win32") {
      terminal.pty.kill();
      return true;
    }
    const ending = endSession(terminal.pty.pid).finally(() => this.endings.delete(ending));
    this.endings.add(ending);
    return true;
  }

  /** Called when a window's page is gone, since nothing else can reach its terminals. */
  killAllOf(owner: number): void {
    for (const [id, terminal] of this.terminals) if (terminal.owner === owner) this.kill(id);
  }

  /** Resolves when all their processes have ended. */
  async dispose(): Promise<void> {
    for (const id of [...this.terminals.keys()]) this.kill(id);
    await Promise.all(this.endings);
  }

  private schedulePush(id: string, terminal: Terminal): void {
    terminal.pushTimer ??= setTimeout(() => {
      terminal.pushTimer = undefined;
      this.pushWhenWanted(id, terminal);
    }, pushDelayMs);
  }

  private pushWhenWanted(id: string, terminal: Terminal): void {
    if (terminal.isHeld) return;
    if (this.options.areWindowsBehind()) {
      this.schedulePush(id, terminal);
      return;
    }
    this.push(id, terminal);
    terminal.pty.resume();
  }

  private push(id: string, terminal: Terminal): void {
    clearTimeout(terminal.pushTimer);
    terminal.pushTimer = undefined;
    const pieces = [...terminal.pieces.splice(0), terminal.output];
    terminal.output = "";
    for (const data of pieces) if (data) this.options.emit({ type: "term-data", id, data });
  }
}

async function findShell(shell: string): Promise<string> {
  const program = await findProgram(shell).catch(() => undefined);
  if (program && (await canExecute(program))) return program;
  throw new Error(translate("core.terminal.shellNotExecutable", { shell }));
}
