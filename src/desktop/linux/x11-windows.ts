/*
 * Hands the next ordinary window of a given process to whoever waits for it, parked under an
 * unmapped parent until it is to be shown. A permanent subscription on the root window reports new
 * windows, and the process id that the server gives for each candidate is compared with the
 * waiting catches. A catch ends with a match or with its signal; a caught window is kept until it
 * is destroyed.
 */
import type { ClientList, X11Event } from "x11";
import type { SystemWindow, WindowSystem } from "../window-system.ts";
import { ignoreRefusal, type X11Display } from "./x11-display.ts";
import { X11Window } from "./x11-window.ts";

type Created = Extract<X11Event, { name: "CreateNotify" }>;

interface Catch {
  readonly processId: number;
  take(window: SystemWindow | undefined): void;
}

const structureNotify = 1 << 17;
const substructureNotify = 1 << 19;

export function openWindowSystem(display: X11Display): WindowSystem {
  const { client, root } = display;
  const catches = new Set<Catch>();
  const windows = new Map<number, X11Window>();
  // Listen permanently: starting only when a window is about to open can be too late on a busy machine.
  display.post(() => client.ChangeWindowAttributes(root, { eventMask: substructureNotify }));

  // Never mapped itself, it keeps the windows in it off the screen.
  const hiddenParent = client.AllocID();
  display.post(() =>
    client.CreateWindow(hiddenParent, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 }),
  );
  const clientList = display.ask<ClientList>((reply) => client.require("res", reply)).catch(ignoreRefusal);

  display.onEvent("CreateNotify", async (created) => {
    // With nobody waiting, new windows cost no round trip to the server.
    if (catches.size === 0 || !isOrdinary(created)) return;
    const owner = await processOf(display, await clientList, created.wid);
    // Searched after the waiting above, because a catch may have been given up meanwhile. A Set
    // keeps insertion order, so the oldest catch for a process wins.
    const found = [...catches].find(({ processId }) => processId === owner);
    if (found === undefined) return;
    display.post(() => {
      // Under the hidden parent the window is no longer a child of the root, whose subscription
      // would then miss its destruction. Its own mask keeps those events coming.
      client.ChangeWindowAttributes(created.wid, { eventMask: structureNotify });
      client.ReparentWindow(created.wid, hiddenParent, created.x, created.y);
    });
    // No waiting lies between the search and this removal, so one catch can't receive two windows.
    catches.delete(found);
    const window = new X11Window(display, created);
    windows.set(created.wid, window);
    found.take(window);
  });
  display.onEvent("ReparentNotify", ({ wid, parent }) => {
    // Any other parent is the frame that a window manager puts around the window.
    if (parent !== hiddenParent && parent !== root) windows.get(wid)?.noticeFrame();
  });
  display.onEvent("DestroyNotify", ({ wid }) => windows.delete(wid));

  return {
    catchNext: (processId, signal) =>
      new Promise((take) => {
        // A signal that has already aborted fires no further event, so the promise would stay
        // open.
        if (signal.aborted) return take(undefined);
        const wanted = { processId, take };
        catches.add(wanted);
        const giveUp = () => {
          catches.delete(wanted);
          take(undefined);
        };
        signal.addEventListener("abort", giveUp, { once: true });
      }),
  };
}

/** Programs also create menus, which no window manager touches, and tiny windows that are never seen. */
const isOrdinary = ({ overrideRedirect, width }: Created) => !overrideRedirect && width > 10;

async function processOf(
  display: X11Display,
  clients: ClientList | undefined,
  window: number,
): Promise<number | undefined> {
  // Undefined equals no process id, so a window whose owner can't be found is left where it is.
  if (clients === undefined) return undefined;
  const wanted = [{ client: window, mask: clients.ClientIdMask.LocalClientPID }];
  const owners = await display
    .ask<readonly { readonly value: readonly number[] }[]>((reply) => clients.QueryClientIds(wanted, reply))
    .catch(ignoreRefusal);
  return owners?.[0]?.value[0];
}
