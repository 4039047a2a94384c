/*
 * Connects pages with computer use, system permissions and the benchmark. The services and the
 * bench are fetched within each request, so creating the handlers loads neither of them. The
 * permission handlers also answer without the services on platforms other than macOS.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { nothingToGrant, type PermissionKind } from "../../shared/system/permissions.ts";
import type { Platform } from "../../shared/system/platform.ts";
import type { ComputerBench } from "../computer/bench/computer-bench.ts";
import type { ComputerUse } from "../computer/computer-use.ts";
import type { ApplicationWindows } from "../core/application-windows.ts";

export const computerHandlers = (
  computer: Pick<ComputerUse, "services" | "stopAll">,
  windows: Pick<ApplicationWindows, "quick">,
): Handlers<"computer"> => ({
  computerPermissions: async () => (await computer.services()).permissions.computerStatus(),
  computerOpenPermission: async (kind) => (await computer.services()).permissions.openComputerSettings(kind),
  captureScreenRegion: async () => (await computer.services()).captureRegion(windows.quick),
  // Does not go through `services()`, so a stop never has to wait for them.
  stopComputerUse: () => computer.stopAll(),
});

export function permissionHandlers(
  computer: Pick<ComputerUse, "services">,
  platform: Platform,
): Handlers<"permissions"> {
  // Serves both operations: without a kind it reports the status, with one it asks for that
  // permission.
  async function request(kind?: PermissionKind) {
    // Every start asks for the status, which must not load computer use where there is nothing to set up.
    if (platform !== "darwin") return nothingToGrant;
    const { permissions } = await computer.services();
    return kind ? permissions.request(kind) : permissions.status();
  }
  // The wrapper drops any argument of the status call, which `request` would otherwise take for a
  // kind.
  return { permissionSetupStatus: () => request(), requestPermission: request };
}

export const computerBenchHandlers = (bench: () => Promise<ComputerBench>): Handlers<"computerBench"> => ({
  computerBenchSuite: async () => (await bench()).describeSuite(),
  computerBenchRun: async () => ({ rows: await (await bench()).run() }),
  computerBenchStatus: async () => (await bench()).status(),
  computerBenchStop: async () => (await bench()).stop(),
});
