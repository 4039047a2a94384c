import type { UpdateMessage } from "../../../bridge/updates.ts";
import type { Unsubscribe } from "../../../shared/emitter.ts";
import { errorMessage } from "../../../shared/errors.ts";
import type { ProjectAction } from "../../../shared/projects/project.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { createStore } from "../../base/state/store.ts";
import type { PanelHost } from "../panel.ts";
import type { Emulator, EmulatorEvents } from "./emulator.ts";

export interface TerminalSession {
  readonly id: string;
  readonly title: string;
  readonly cwd: string;
  readonly hasExited: boolean;
  readonly emulator: Emulator;
}

interface TerminalsState {
  readonly isShown: boolean;
  /** Once shown, the panel is only hidden, so that its shells and their output stay. */
  readonly wasShown: boolean;
  readonly sessions: readonly TerminalSession[];
  readonly activeId: string | undefined;
  readonly isCreating: boolean;
  readonly error: string;
}

type TerminalsHost = Pick<PanelHost, "orvane" | "state">;
type EmulatorLoader = () => Promise<(events: EmulatorEvents) => Emulator>;

/** Lets a new shell print its prompt before a command is typed into it. */
const shellStartMs = 120;

/** The terminals of one window. */
export class Terminals {
  readonly store = createStore<TerminalsState>({
    isShown: false,
    wasShown: false,
    sessions: [],
    activeId: undefined,
    isCreating: false,
    error: "",
  });
  private hasOpenedFirst = false;
  /** A new shell's first pushes can arrive before its id is known. Other windows' pushes are dropped with these. */
  private earlyPushes: UpdateMessage[] = [];
  /** Sessions with something typed at the prompt, which a command must not be appended to. */
  private readonly halfTyped = new Set<string>();
  private creation: Promise<unknown> = Promise.resolve();
  private readonly host: TerminalsHost;
  private readonly loadEmulator: EmulatorLoader;

  constructor(host: TerminalsHost, loadEmulator: EmulatorLoader) {
    this.host = host;
    this.loadEmulator = loadEmulator;
  }

  start(): Unsubscribe {
    const unsubscribe = this.host.state.subscribe(() => this.openFirst());
    return () => {
      unsubscribe();
      for (const { id } of this.store.get().sessions) this.close(id);
    };
  }

  readonly toggle = (): void => {
    this.store.set(({ isShown }) => ({ isShown: !isShown, wasShown: true }));
    this.openFirst();
  };

  readonly receive = (message: UpdateMessage): void => {
    if (message.type !== "term-data" && message.type !== "term-exit") return;
    const { sessions, isCreating } = this.store.get();
    const session = sessions.find(({ id }) => id === message.id);
    if (!session) {
      if (isCreating) this.earlyPushes.push(message);
    } else if (message.type === "term-data") {
      session.emulator.write(message.data);
    } else {
      this.store.set({ sessions: sessions.with(sessions.indexOf(session), { ...session, hasExited: true }) });
    }
  };

  /** Opens a terminal in the working folder. */
  async open(): Promise<void> {
    const { folder, project } = this.host.state.get();
    if (!folder || this.store.get().isCreating) return;
    await this.create(folder, project?.name ?? translate("wb.terminal.label"));
  }

  activate(activeId: string): void {
    this.store.set({ activeId });
  }

  close(id: string): void {
    const { sessions, activeId } = this.store.get();
    const remaining = sessions.filter((session) => session.id !== id);
    void this.host.orvane.termKill(id);
    this.store.set({ sessions: remaining, activeId: activeId === id ? remaining.at(-1)?.id : activeId });
    sessions.find((session) => session.id === id)?.emulator.dispose();
    this.halfTyped.delete(id);
  }

  /** Types the action's command into the folder's terminal if that is free, else into a new one. */
  async runAction({ name, command }: ProjectAction): Promise<void> {
    const { orvane, state } = this.host;
    const { folder } = state.get();
    if (!folder) return;
    this.hasOpenedFirst = true;
    this.store.set({ isShown: true, wasShown: true });
    await this.creation;
    let id = this.store.get().sessions.find(({ cwd, hasExited }) => cwd === folder && !hasExited)?.id;
    if (id && !(await orvane.termBusy(id)) && !this.halfTyped.has(id)) {
      this.activate(id);
    } else {
      id = await this.create(folder, name);
      if (!id) return;
      await new Promise((resolve) => setTimeout(resolve, shellStartMs));
    }
    orvane.termWrite(id, `${command}\r`);
  }

  private openFirst(): void {
    if (this.hasOpenedFirst || !this.store.get().wasShown || !this.host.state.get().folder) return;
    this.hasOpenedFirst = true;
    void this.open();
  }

  /** Creations run one after another. Returns the new session's id, or nothing after a failure. */
  private create(cwd: string, title: string): Promise<string | undefined> {
    const created = this.creation.then(async () => {
      this.store.set({ isCreating: true, error: "" });
      try {
        return await this.addSession(cwd, title);
      } catch (error) {
        this.store.set({ error: errorMessage(error) });
        return undefined;
      } finally {
        this.store.set({ isCreating: false });
        for (const message of this.earlyPushes.splice(0)) this.receive(message);
      }
    });
    this.creation = created;
    return created;
  }

  private async addSession(cwd: string, title: string): Promise<string> {
    const { orvane } = this.host;
    const [answer, createEmulator] = await Promise.all([orvane.termCreate(cwd), this.loadEmulator()]);
    if (!answer.ok) throw new Error(answer.error);
    const { id } = answer;
    const emulator = createEmulator({
      onInput: (data) => {
        if (endsLine(data)) this.halfTyped.delete(id);
        else if (!isTerminalReport(data)) this.halfTyped.add(id);
        orvane.termWrite(id, data);
      },
      onBacklog: (isBehind) => orvane.termHold(id, isBehind),
      onResize: (columns, rows) => orvane.termResize(id, columns, rows),
    });
    this.store.set(({ sessions }) => ({
      sessions: [...sessions, { id, title, cwd, hasExited: false, emulator }],
      activeId: id,
    }));
    return id;
  }
}

/** Enter runs the line and Ctrl+C discards it. */
const endsLine = (data: string): boolean => data.endsWith("\r") || data.endsWith("\x03");

/** The emulator's own replies to a program (cursor position, focus, colours) travel as input too. */
const isTerminalReport = (data: string): boolean =>
  data.startsWith("\x1b") && /^(\[[?>]?[\d;$]*[RcnyIO]$|[\]P].)/.test(data.slice(1));
