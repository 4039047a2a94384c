import { spawn } from "node:child_process";
import { access } from "node:fs/promises";
import type { Bus } from "./bus.ts";
import { BusError } from "./bus-error.ts";

export interface SleepRequest {
  readonly application: string;
  /** Desktops show it to a person who wonders why the computer stays on. */
  readonly reason: string;
  readonly env: NodeJS.ProcessEnv;
}

/**
 * Prevents system sleep until the returned function is called; the display may turn off. The desktop's own
 * power service is tried first, because it is the one that would suspend. Without any service it does
 * nothing.
 */
export function keepAwake(bus: Bus | undefined, request: SleepRequest): () => void {
  const granted = (async () => {
    for (const service of powerServices) {
      const release = bus && (await askPowerService(bus, service, request));
      if (release) return release;
    }
    return askSystem(request);
  })();
  return () => {
    void granted.then((release) => release());
  };
}

/** True when the desktop has a power service, or systemd runs the system. */
export async function canKeepAwake(bus: Bus | undefined): Promise<boolean> {
  for (const { destination } of powerServices) {
    if (await bus?.canReach(destination)) return true;
  }
  // The test that sd_booted(3) makes.
  return access("/run/systemd/system").then(
    () => true,
    () => false,
  );
}

interface PowerService {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly release: string;
  readonly takes: string;
  args(request: SleepRequest): unknown[];
}

const suspendOnly = 4;

const powerServices: readonly PowerService[] = [
  {
    destination: "org.gnome.SessionManager",
    path: "/org/gnome/SessionManager",
    interface: "org.gnome.SessionManager",
    release: "Uninhibit",
    takes: "susu",
    args: ({ application, reason }) => [application, 0, reason, suspendOnly],
  },
  {
    destination: "org.freedesktop.PowerManagement",
    path: "/org/freedesktop/PowerManagement/Inhibit",
    interface: "org.freedesktop.PowerManagement.Inhibit",
    release: "UnInhibit",
    takes: "ss",
    args: ({ application, reason }) => [application, reason],
  },
];

async function askPowerService(
  bus: Bus,
  { release, takes, args, ...service }: PowerService,
  request: SleepRequest,
): Promise<(() => void) | undefined> {
  const ignoreRefusal = (error: unknown) => {
    if (!(error instanceof BusError)) throw error;
    return undefined;
  };
  const ask = { ...service, member: "Inhibit", takes, args: args(request), answers: "u" };
  const cookie = await bus.call<[number]>(ask).catch(ignoreRefusal);
  if (cookie === undefined) return undefined;
  return () => {
    bus.call({ ...service, member: release, takes: "u", args: cookie }).catch(ignoreRefusal);
  };
}

/**
 * The lock is held by a child that waits for the end of its input, so it ends with this process at the
 * latest.
 */
function askSystem({ application, reason, env }: SleepRequest): () => void {
  const lock = ["--what=sleep", `--who=${application}`, `--why=${reason}`];
  const holder = spawn("systemd-inhibit", [...lock, "cat"], { env, stdio: ["pipe", "ignore", "ignore"] });
  // Other systems have no such program.
  holder.on("error", () => {});
  holder.stdin.on("error", () => {});
  holder.unref();
  return () => holder.stdin.end();
}
