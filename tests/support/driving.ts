import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Gateway, type GatewayOptions } from "../../tools/gateway/gateway.ts";
import { Application } from "./application.ts";
import type { PrivateDisplay } from "./private-display.ts";

/** What a script of `npm run drive` is given, and every test of the whole application. */
export interface Driving {
  /** Starts with an empty data folder and is not connected. */
  readonly application: Application;
  /** Its `url` and `key` are for `saveConnection`. */
  readonly gateway: Gateway;
  /** An empty temporary folder. */
  readonly folder: string;
}

export interface DrivingOptions extends GatewayOptions {
  /** In place of a display of its own. */
  readonly openDisplay?: () => Promise<PrivateDisplay>;
}

export async function startDriving(options: DrivingOptions = {}): Promise<Driving & AsyncDisposable> {
  const [gateway, folder] = await Promise.all([Gateway.open(options), mkdtemp(join(tmpdir(), "tavrino-"))]);
  const leave = async () => {
    await gateway.close();
    await rm(folder, { recursive: true, force: true });
  };
  try {
    const application = await Application.start(undefined, options.openDisplay);
    return {
      application,
      gateway,
      folder,
      async [Symbol.asyncDispose]() {
        await application.close();
        await leave();
      },
    };
  } catch (error) {
    // Anything left running would keep the process alive and hide the failure.
    await leave();
    throw error;
  }
}
