/*
 * Sends desktop notifications to the freedesktop notification server over the bus and leads clicks
 * back to the caller. Each one is sent after asking the server what it supports, and is then kept
 * under the id that the server returned. The server's signals carry that id: an invoked action
 * looks up the click handler, and a close drops the entry. Sending also works on its own, without
 * click handling.
 */
import type { Notifications } from "../desktop.ts";
import type { Bus } from "./bus.ts";
import { BusError } from "./bus-error.ts";

type Notification = Parameters<Notifications["show"]>[0];

const name = "org.freedesktop.Notifications";
const server = { destination: name, path: "/org/freedesktop/Notifications", interface: name };

/** https://specifications.freedesktop.org/notification-spec/latest/ */
export async function openNotifications(bus: Bus | undefined, application: string): Promise<Notifications> {
  if (bus === undefined) return { isAvailable: false, show() {} };

  let isAvailable = await bus.canReach(name);
  // At login the application may start before the notification server.
  bus.watchName(name, (hasOwner) => {
    // The flag only rises: a name that loses its owner does not make it false again.
    isAvailable ||= hasOwner;
  });
  const shown = new Map<unknown, Notification>();
  bus.onSignal({ ...server, member: "ActionInvoked" }, ([id]) => shown.get(id)?.onClick());
  bus.onSignal({ ...server, member: "NotificationClosed" }, ([id]) => shown.delete(id));

  const show = async (notification: Notification) => {
    shown.set(await sendNotification(bus, application, notification), notification);
  };
  return {
    // A getter, because the flag may change after this object was returned; a plain property would
    // keep the first answer.
    get isAvailable() {
      return isAvailable;
    },
    show(notification) {
      show(notification).catch((error: unknown) => {
        // If the server is gone or refuses, only this notification is lost.
        if (!(error instanceof BusError)) throw error;
      });
    },
  };
}

/** Returns its id. Rejects with a `BusError` when the server is gone or refuses. */
export async function sendNotification(
  bus: Bus,
  application: string,
  notification: Omit<Notification, "onClick"> & { readonly isUrgent?: boolean },
  timeoutMs?: number,
): Promise<number> {
  const { title, isSilent, isUrgent } = notification;
  const ask = { ...server, member: "GetCapabilities", answers: "as", timeoutMs };
  const [capabilities] = await bus.call<[string[]]>(ask);
  const body = capabilities.includes("body-markup") ? escapeMarkup(notification.body) : notification.body;
  // The list holds pairs of key and label. "default" is the key for a click on the notification
  // itself, and as no other is offered, the signal handler need not look at the key.
  const actions = capabilities.includes("actions") ? ["default", title] : [];
  const critical = 2;
  const hints = [
    ...(isSilent ? [["suppress-sound", ["b", true]]] : []),
    ...(isUrgent ? [["urgency", ["y", critical]]] : []),
  ];
  const serverDecides = -1;
  // The 0 replaces no earlier notification, so the server assigns a new id.
  const [id] = await bus.call<[number]>({
    ...server,
    member: "Notify",
    takes: "susssasa{sv}i",
    args: [application, 0, "", title, body, actions, hints, serverDecides],
    answers: "u",
    timeoutMs,
  });
  return id;
}

/**
 * The ampersand goes first. Otherwise "<" would become "&lt;" and then "&amp;lt;".
 */
const escapeMarkup = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
