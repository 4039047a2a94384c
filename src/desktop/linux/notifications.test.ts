import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import { type Bus, unwrapVariant } from "./bus.ts";
import { showFailedStart } from "./failed-start.ts";
import { openNotifications } from "./notifications.ts";

let privateBus: PrivateBus;
let display: PrivateDisplay;
beforeAll(async () => {
  [privateBus, display] = await Promise.all([openPrivateBus(), openPrivateDisplay()]);
});
afterAll(() => Promise.all([privateBus.close(), display.close()]));

const dunst = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.dunstproject.cmd0",
};

test("a notification is shown as written, and a click on it arrives", async () => {
  const bus = await privateBus.connect();
  const notifications = await openNotifications(bus, "App");
  expect(notifications.isAvailable).toBe(false);
  notifications.show({ title: "lost", body: "", isSilent: true, onClick() {} });

  const server = privateBus.start("dunst", [], { env: { ...privateBus.env, DISPLAY: display.name } });
  await expect.poll(() => notifications.isAvailable).toBe(true);
  const clicked: string[] = [];
  notifications.show({
    title: "Task <done>",
    body: "a < b && <b>c</b>",
    isSilent: true,
    onClick: () => clicked.push("Task <done>"),
  });
  await expect.poll(() => countShown(bus)).toBe(1);
  await bus.call({ ...dunst, member: "NotificationAction", takes: "u", args: [0] });
  await expect.poll(() => clicked).toEqual(["Task <done>"]);

  await bus.call({ ...dunst, member: "NotificationCloseAll" });
  const list = { ...dunst, member: "NotificationListHistory", answers: "aa{sv}" };
  const [[notification]] = await bus.call<[[string, unknown][][]]>(list);
  expect(
    Object.fromEntries((notification ?? []).map(([key, value]) => [key, unwrapVariant(value)])),
  ).toMatchObject({
    appname: "App",
    summary: "Task <done>",
    // This server reads the body as markup.
    body: "a &lt; b &amp;&amp; &lt;b&gt;c&lt;/b&gt;",
  });
  server.kill();
  await expect.poll(() => bus.hasOwner(dunst.destination)).toBe(false);
});

async function countShown(bus: Bus): Promise<unknown> {
  const read = { ...dunst, interface: "org.freedesktop.DBus.Properties", member: "Get", answers: "v" };
  const [count] = await bus.call<[unknown]>({
    ...read,
    takes: "ss",
    args: [dunst.interface, "displayedLength"],
  });
  return unwrapVariant(count);
}

test("a plain server gets plain text, and no buttons that it can't show", async () => {
  const server = await privateBus.connect();
  const calls: unknown[][] = [];
  const notify = (...args: unknown[]) => {
    calls.push(args);
    return [1];
  };
  server.serve(dunst.path, [
    {
      name: dunst.destination,
      methods: {
        GetCapabilities: { takes: [], answers: ["as"], run: () => [["body"]] },
        Notify: { takes: ["s", "u", "s", "s", "s", "as", "a{sv}", "i"], answers: ["u"], run: notify },
      },
    },
  ]);
  await server.takeName(dunst.destination);
  const notifications = await openNotifications(await privateBus.connect(), "App");
  notifications.show({ title: "Title", body: "a < b", isSilent: false, onClick() {} });
  await expect.poll(() => calls).toEqual([["App", 0, "", "Title", "a < b", [], [], -1]]);

  // Why a start has failed stays on the screen.
  await showFailedStart("App", "No browser", privateBus.env);
  const hints = [["urgency", expect.anything()]];
  expect(calls[1]).toEqual(["App", 0, "", "App could not start", "No browser", [], hints, -1]);
});
