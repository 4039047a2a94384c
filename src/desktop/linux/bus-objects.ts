/*
 * Finds the method that an incoming D-Bus call addresses and adds the standard interfaces to what
 * an object offers. `findMethod` compares interface, member and signature, and hands back a
 * `BusMethod` for the caller to run. The standard interfaces are built anew for a call from the
 * object's own ones, so properties and the introspection text follow from the same tables that
 * serve the calls.
 */
import type { BusMessage } from "@homebridge/dbus-native";
import { BusError } from "./bus-error.ts";

/** An interface of an object that others may call. Each argument has its own type. */
export interface BusInterface {
  readonly name: string;
  /**
   * `read` runs on each request. `GetAll` calls it detached from its property, so it can't rely on
   * `this`.
   */
  readonly properties?: Readonly<Record<string, { readonly type: string; read(): unknown }>>;
  readonly methods: Readonly<Record<string, BusMethod>>;
  /**
   * Argument types by signal name. They only feed the introspection text; `Bus.emit` doesn't check
   * against them.
   */
  readonly signals?: Readonly<Record<string, readonly string[]>>;
}

export interface BusMethod {
  /**
   * One complete type for each entry, as in `["s", "a{sv}"]`: introspection lists them one by one,
   * and a call must match them joined, here "sa{sv}".
   */
  readonly takes: readonly string[];
  readonly answers: readonly string[];
  /** Called with arguments of the types in `takes`; a thrown `BusError` becomes the error reply. */
  run(...args: unknown[]): readonly unknown[];
}

/** Returns the method that a call addresses, or a `BusError` for the caller. */
export function findMethod(interfaces: readonly BusInterface[], call: BusMessage): BusMethod {
  // An object's own interfaces come first, so one with a standard name would replace the standard
  // one.
  const found = [...interfaces, ...standardInterfaces(interfaces)].find(
    ({ name }) => name === call.interface,
  );
  const method = found?.methods[call.member ?? ""];
  if (method !== undefined && method.takes.join("") === (call.signature ?? "")) return method;
  throw new BusError(
    "org.freedesktop.DBus.Error.UnknownMethod",
    `There is no ${call.interface}.${call.member}(${call.signature ?? ""}) at ${call.path}`,
  );
}

/** The standard interfaces that every object implements besides its own. */
function standardInterfaces(interfaces: readonly BusInterface[]): BusInterface[] {
  // An unknown interface counts as one without properties: `Get` then fails with UnknownProperty,
  // and `GetAll` answers an empty dictionary.
  const propertiesOf = (name: string) => interfaces.find((one) => one.name === name)?.properties ?? {};
  return [
    {
      name: "org.freedesktop.DBus.Properties",
      methods: {
        Get: {
          takes: ["s", "s"],
          answers: ["v"],
          run: (name: string, key: string) => {
            const property = propertiesOf(name)[key];
            if (property === undefined) {
              throw new BusError("org.freedesktop.DBus.Error.UnknownProperty", `There is no ${name}.${key}`);
            }
            // The outer list holds the answers, the inner one is the variant: `[["i", 5]]` is a
            // single variant with 5.
            return [[property.type, property.read()]];
          },
        },
        GetAll: {
          takes: ["s"],
          answers: ["a{sv}"],
          run: (name: string) => [
            Object.entries(propertiesOf(name)).map(([key, { type, read }]) => [key, [type, read()]]),
          ],
        },
      },
    },
    {
      name: "org.freedesktop.DBus.Introspectable",
      methods: { Introspect: { takes: [], answers: ["s"], run: () => [describe(interfaces)] } },
    },
    { name: "org.freedesktop.DBus.Peer", methods: { Ping: { takes: [], answers: [], run: () => [] } } },
  ];
}

/**
 * Lists only the object's own interfaces, not the standard ones.
 */
function describe(interfaces: readonly BusInterface[]): string {
  const argument = (type: string, direction?: string) =>
    `<arg type="${type}"${direction ? ` direction="${direction}"` : ""}/>`;
  const parts = interfaces.map(({ name, methods, properties = {}, signals = {} }) =>
    [
      `<interface name="${name}">`,
      ...Object.entries(methods).map(([member, { takes, answers }]) => {
        const args = [
          ...takes.map((type) => argument(type, "in")),
          ...answers.map((type) => argument(type, "out")),
        ];
        return `<method name="${member}">${args.join("")}</method>`;
      }),
      ...Object.entries(signals).map(
        ([member, types]) =>
          `<signal name="${member}">${types.map((type) => argument(type)).join("")}</signal>`,
      ),
      ...Object.entries(properties).map(
        ([key, { type }]) => `<property name="${key}" type="${type}" access="read"/>`,
      ),
      "</interface>",
    ].join(""),
  );
  return `<node>${parts.join("")}</node>`;
}
