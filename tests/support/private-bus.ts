import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Bus } from "../../src/desktop/linux/bus.ts";
import { endingWithUs } from "./ending-with-us.ts";
import { hideAgents } from "./hide-agents.ts";

/** A private D-Bus bus, with no services but those that the test starts. */
export interface PrivateBus {
  readonly address: string;
  /** An empty folder that is removed with the bus. */
  readonly folder: string;
  /** What a program needs to find this bus, and no other service of the machine. */
  readonly env: NodeJS.ProcessEnv;
  /** A further connection, for a stand-in service. It closes with the bus. */
  connect(): Promise<Bus>;
  /** Starts a program on this bus. It ends with the bus. */
  start(program: string, args: readonly string[], options?: SpawnOptions): ChildProcess;
  close(): Promise<void>;
}

export async function openPrivateBus(): Promise<PrivateBus> {
  const folder = await mkdtemp(join(tmpdir(), "bus-"));
  const address = `unix:path=${join(folder, "socket")}`;
  await writeFile(join(folder, "bus.conf"), configuration(address));
  const args = ["--nofork", "--print-address", `--config-file=${folder}/bus.conf`];
  const daemon = spawn(...endingWithUs("dbus-daemon", args), { stdio: ["ignore", "pipe", "ignore"] });
  await Promise.race([
    once(daemon.stdout, "data"),
    once(daemon, "exit").then(() => Promise.reject(new Error("The private bus could not be started"))),
  ]);

  const env: NodeJS.ProcessEnv = {
    ...(await hideAgents(folder)),
    LANG: "C.UTF-8",
    XDG_RUNTIME_DIR: folder,
    DBUS_SESSION_BUS_ADDRESS: address,
  };
  const programs = [daemon as ChildProcess];
  const connections: Bus[] = [];
  return {
    address,
    folder,
    env,
    async connect() {
      const bus = await Bus.open(address);
      if (bus === undefined) throw new Error("The private bus does not answer");
      connections.push(bus);
      return bus;
    },
    start(program, args, options) {
      const child = spawn(...endingWithUs(program, args), { stdio: "ignore", env, ...options });
      programs.push(child);
      return child;
    },
    async close() {
      for (const bus of connections) bus.close();
      await Promise.all(programs.reverse().map(endProgram));
      // The browser of a killed application may still be writing its profile.
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

export async function endProgram(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exit = once(child, "exit");
  child.kill("SIGTERM");
  const timer = setTimeout(() => child.kill("SIGKILL"), 1_000);
  await exit;
  clearTimeout(timer);
}

const configuration = (address: string) => `<!DOCTYPE busconfig PUBLIC
  "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
  "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <listen>${address}</listen>
  <auth>EXTERNAL</auth>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>
`;
