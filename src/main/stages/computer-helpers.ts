/*
 * Sets up the links to the helper processes and the tools built on them, while the code and the
 * processes wait for their first use. Two lazy clients stand behind it: one for general helper
 * calls, one for Windows input. The links, the tools and quitApps all go through these clients, so
 * they share the same instances. Each client also registers a quit step that stops it if it was
 * created.
 */
import { release } from "node:os";
import { join } from "node:path";
import type { AgentTool } from "../../agent/tool.ts";
import { lazy } from "../../shared/lazy.ts";
import type { ComputerServices } from "../computer/computer-services.ts";
import type { HelperLink } from "../computer/helper-link.ts";
import type { StepGate } from "../computer/helper-tools/step-gate.ts";
import type { WindowsInput } from "../computer/systems/windows-steps.ts";
import type { Approvals } from "../engine/approvals/approvals.ts";
import { hasUnjudgedWords, isHarmlessReturn } from "../workspace/guard/checks/computer-steps.ts";
import type { Core } from "./core.ts";
import type { QuitSteps } from "./quit-steps.ts";

export type ComputerHelpers = ReturnType<typeof prepareComputerHelpers>;

/** The helper processes of computer use and the tools that work through them, each loaded at its first use. */
export function prepareComputerHelpers({ desktop }: Core, approvals: () => Approvals, quit: QuitSteps) {
  const { platform, env } = process;
  const loadFiles = async () => (await import("../computer/helper/bundled-files.ts")).bundledFiles;
  const client = lazy(async () => {
    const { ComputerHelper } = await import("../computer/helper/computer-helper.ts");
    return new ComputerHelper({
      platform,
      release: release(),
      env,
      userData: desktop.facts.folders.userData,
      bundleFolders: macBundleFolders(desktop.facts.isPackaged),
      ownProcessIds: desktop.ownWindows.processIds,
      clipboard: desktop.clipboard,
      // Whether X11 is there is found out by trying to open the screen control; undefined means
      // no.
      hasX11: async () => (await desktop.openScreenControl()) !== undefined,
      loadFiles,
    });
  });
  // Peeks instead of getting, so that quitting doesn't create a helper merely to stop it.
  quit.add("system", async () => (await client.peek())?.stop());

  const inputClient = lazy(async () => {
    const { InputHelper } = await import("../computer/helper/input-helper.ts");
    return new InputHelper(env, loadFiles);
  });
  quit.add("system", async () => (await inputClient.peek())?.stop());

  const windowsInput: WindowsInput = {
    send: async (...request) => (await inputClient.get()).send(...request),
    // Returns at once and doesn't wait for the helper; a later send uses the same instance.
    preStart: () => void inputClient.get().then((input) => input.preStart()),
  };
  const helper: HelperLink = {
    isAvailable: async () => (await client.get()).isAvailable(),
    // Callers of the link give the timeout as a plain third argument, while the client takes it
    // inside an options object.
    call: async (method, params, timeoutMs) => (await client.get()).call(method, params, { timeoutMs }),
  };
  const gate: StepGate = {
    // The approvals are fetched inside each call, not once for the gate, for the reason given
    // above.
    findAppRefusal: (context, names) => approvals().findAppRefusal(context, names),
    approveStep: (context, app, step) => approvals().approveScriptStep(context, app, step),
    hasUnjudgedWords,
    isHarmlessReturn,
  };
  const createTools = async ({ sandbox, thumbnails }: ComputerServices) => {
    const { createHelperMachineTools } = await import("../computer/helper-tools/helper-tools.ts");
    return createHelperMachineTools({
      platform,
      helper: await client.get(),
      gate,
      sandbox,
      rememberThumbnail: (base64) => thumbnails.remember(base64),
      openLink: (address) => desktop.openLink(address),
    });
  };
  let tools: Promise<readonly AgentTool[]> | undefined;

  return {
    helper,
    windowsInput,
    // Stores the promise, not the finished list, so calls that overlap share one creation. The
    // services of the first call are the ones used; those of later calls are ignored.
    helperTools: (services: ComputerServices) => (tools ??= createTools(services)),
    async quitApps(names: readonly string[]): Promise<void> {
      // Without an available helper there is no way to reach the apps, so the call ends quietly
      // and nothing is quit. The module is loaded only after this check.
      if (!(await helper.isAvailable())) return;
      const { quitMatchingApps } = await import("../computer/helper-tools/running-apps.ts");
      await quitMatchingApps({ helper: await client.get() }, names);
    },
  };
}

/** This code runs from "main" in the installed version, and from "build/NAME/main" in the repository. */
const macBundleFolders = (isPackaged: boolean): readonly string[] =>
  isPackaged
    ? [join(import.meta.dirname, "..")]
    : [join(import.meta.dirname, "../../.."), process.cwd()].map((root) =>
        join(root, "native/computer-helper/build"),
      );
