/*
 * Tests `Bus` and `socketPaths` against one private bus that the tests share, so those that take
 * bus names use different ones. Separate connections play the two sides, and dbus-send checks that
 * a foreign program understands the replies. Since messages are asynchronous, the tests poll for
 * results or use the order of messages on the bus to show that something did not happen.
 */
import { once } from "node:events";
import { connect, createServer } from "node:net";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { createConnection } from "@homebridge/dbus-native";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import { Bus } from "./bus.ts";
import { socketPaths } from "./bus-address.ts";

let privateBus: PrivateBus;
beforeAll(async () => {
  privateBus = await openPrivateBus();
});
afterAll(() => privateBus.close());

test("another program finds, reads and calls an object of ours", async () => {
  const bus = await privateBus.connect();
  expect(await bus.takeName("test.Adder")).toBe(true);
  // The name is still held by the first connection, and the request doesn't queue, so the answer
  // comes at once.
  expect(await (await privateBus.connect()).takeName("test.Adder")).toBe(false);
  bus.serve("/adder", [
    {
      name: "test.Adder",
      properties: { Colours: { type: "a(is)", read: () => [[-1, "grün"]] } },
      methods: {
        Add: { takes: ["i", "i"], answers: ["i"], run: (a, b) => [Number(a) + Number(b)] },
      },
    },
  ]);

  const ask = async (...args: string[]) => {
    const program = privateBus.start(
      "dbus-send",
      ["--session", "--print-reply=literal", "--dest=test.Adder", "/adder", ...args],
      { stdio: ["ignore", "pipe", "pipe"] },
    );
    // dbus-send reports error replies on stderr, so both streams are read; the check for
    // UnknownMethod needs it.
    const outputs = [program.stdout, program.stderr].map((stream) => text(stream as Readable));
    return (await Promise.all(outputs)).join("").trim().replace(/\s+/g, " ");
  };
  expect(await ask("test.Adder.Add", "int32:2", "int32:3")).toBe("int32 5");
  expect(await ask("org.freedesktop.DBus.Properties.Get", "string:test.Adder", "string:Colours")).toBe(
    "variant array [ struct { int32 -1 grün } ]",
  );
  expect(await ask("org.freedesktop.DBus.Introspectable.Introspect")).toContain(
    '<method name="Add"><arg type="i" direction="in"/><arg type="i" direction="in"/><arg type="i" direction="out"/>',
  );
  expect(await ask("test.Adder.Subtract")).toContain("UnknownMethod");
});

test("names and signals are followed until the listener leaves", async () => {
  const [here, there] = [await privateBus.connect(), await privateBus.connect()];
  const owners: boolean[] = [];
  here.watchName("test.Bell", (hasOwner) => owners.push(hasOwner));
  await expect.poll(() => owners).toEqual([false]);
  await there.takeName("test.Bell");
  await expect.poll(() => owners).toEqual([false, true]);

  const heard: unknown[] = [];
  const stop = here.onSignal({ path: "/bell", interface: "test.Bell", member: "Rang" }, ([times]) =>
    heard.push(times),
  );
  // The match rule is sent without awaiting a reply. The daemon handles one connection's messages
  // in order, so the answer to this later call shows that the rule is in place; otherwise the
  // first signals could be missed.
  await here.hasOwner("test.Bell");
  // Sent before the 1, so a listener that ignored the path would have heard `[7, 1]`.
  there.emit("/other", { interface: "test.Bell", member: "Rang" }, "u", [7]);
  there.emit("/bell", { interface: "test.Bell", member: "Rang" }, "u", [1]);
  await expect.poll(() => heard).toEqual([1]);
  stop();
  there.emit("/bell", { interface: "test.Bell", member: "Rang" }, "u", [2]);
  there.close();
  // The loss of the name follows the 2 on the bus, so by now a listener that was still registered
  // would have heard it.
  await expect.poll(() => owners).toEqual([false, true, false]);
  expect(heard).toEqual([1]);
});

test("a call that gets no proper answer is rejected", async () => {
  const [here, there] = [await privateBus.connect(), await privateBus.connect()];
  await there.takeName("test.Odd");
  there.serve("/", [
    { name: "test.Odd", methods: { Ask: { takes: [], answers: ["s"], run: () => ["text"] } } },
  ]);
  const ask = { destination: "test.Odd", path: "/", interface: "test.Odd", member: "Ask" };
  const kind = (name: string) => ({ kind: `org.freedesktop.DBus.Error.${name}` });
  await expect(here.call({ ...ask, answers: "u" })).rejects.toMatchObject(kind("InvalidSignature"));
  await expect(here.call({ ...ask, destination: "test.Nobody" })).rejects.toMatchObject(
    kind("ServiceUnknown"),
  );

  const silent = { ...ask, destination: await openSilentPeer(privateBus.address) };
  await expect(here.call({ ...silent, timeoutMs: 50 })).rejects.toMatchObject(kind("NoReply"));
  // Not awaited, so the call is still pending when `close` runs; its default timeout of 25 seconds
  // is far off.
  const lost = here.call(silent);
  here.close();
  await expect(lost).rejects.toMatchObject(kind("Disconnected"));
});

/** Returns the bus name of a peer that accepts calls and never replies. */
async function openSilentPeer(address: string): Promise<string> {
  // A `Bus` would answer the call, if only with UnknownMethod, so the peer is built on the bare
  // connection.
  const stream = connect(socketPaths(address)[0] ?? "");
  const connection = createConnection({ stream, authMethods: ["EXTERNAL"] });
  const name = "org.freedesktop.DBus";
  const hello = { path: "/org/freedesktop/DBus", interface: name, member: "Hello" };
  connection.message({ ...hello, destination: name, type: 1, serial: 1 });
  // The reply to Hello is the first message, and its only argument is the unique name of the
  // connection.
  const [answer] = await once(connection, "message");
  return answer.body[0];
}

test("without a bus that lets us in there is none, and nothing waits for it", async () => {
  const path = join(privateBus.folder, "mute");
  // Accepts connections but never takes part in the authentication, so only the timeout of 50 ms
  // ends the attempt.
  const mute = createServer(() => {}).listen(path);
  await once(mute, "listening");
  expect(await Bus.open(`unix:path=${path}`, 50)).toBeUndefined();
  expect(await Bus.open(`unix:path=${path}-missing`)).toBeUndefined();
  mute.close();
});

// An abstract socket gets a leading NUL, and transports other than unix yield nothing.
test.each([
  ["unix:path=/run/user/1000/bus", ["/run/user/1000/bus"]],
  ["unix:abstract=/tmp/dbus-x,guid=1a;unix:path=/tmp/a%20b", ["\0/tmp/dbus-x", "/tmp/a b"]],
  ["tcp:host=localhost,port=1", []],
  ["autolaunch:", []],
])("the bus address %s means %j", (address, expected) => {
  expect(socketPaths(address)).toEqual(expected);
});
