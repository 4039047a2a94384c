import { Bus } from "./bus.ts";
import { sessionBusAddress } from "./bus-address.ts";
import { BusError } from "./bus-error.ts";
import { sendNotification } from "./notifications.ts";

const timeoutMs = 3_000;

/** Shows the reason in a notification that stays until it is closed. */
export async function showFailedStart(
  application: string,
  reason: string,
  env: NodeJS.ProcessEnv,
): Promise<void> {
  const bus = await Bus.open(sessionBusAddress(env) ?? "", timeoutMs);
  if (!bus) return;
  try {
    const title = `${application} could not start`;
    const notification = { title, body: reason, isSilent: false, isUrgent: true };
    await sendNotification(bus, application, notification, timeoutMs);
  } catch (error) {
    // This desktop shows no notifications.
    if (!(error instanceof BusError)) throw error;
  } finally {
    bus.close();
  }
}
