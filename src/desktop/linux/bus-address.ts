import { existsSync } from "node:fs";
import { join } from "node:path";

/** Returns the address of the session bus, if there can be one. */
export function sessionBusAddress(env: NodeJS.ProcessEnv): string | undefined {
  if (env.DBUS_SESSION_BUS_ADDRESS) return env.DBUS_SESSION_BUS_ADDRESS;
  const path = env.XDG_RUNTIME_DIR && join(env.XDG_RUNTIME_DIR, "bus");
  return path && existsSync(path) ? `unix:path=${path}` : undefined;
}

/** The local sockets that an address such as "unix:path=/run/bus,guid=1;unix:abstract=x" names. */
export function socketPaths(address: string): string[] {
  return address.split(";").flatMap((part) => {
    const [, transport, list = ""] = /^(\w+):(.*)$/.exec(part) ?? [];
    if (transport !== "unix") return [];
    const values = new Map(list.split(",").map((pair) => pair.split("=", 2) as [string, string]));
    const path = values.get("path") ?? values.get("abstract");
    if (!path) return [];
    return [(values.has("path") ? "" : "\0") + decodeURIComponent(path)];
  });
}
