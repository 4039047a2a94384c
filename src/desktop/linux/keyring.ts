import { createCipheriv, createDecipheriv, getDiffieHellman, hkdfSync, randomBytes } from "node:crypto";
import { type Bus, unwrapVariant } from "./bus.ts";
import { BusError } from "./bus-error.ts";

export interface KeyRequest {
  /** The entry's name in the keyring, which people see. */
  readonly application: string;
  readonly keyBytes: number;
  /** Otherwise a key in a locked keyring counts as none. */
  readonly mayUnlock: boolean;
  /** The keyring is about to prompt for a password, which can take any amount of time. */
  onPrompt(): void;
}

/**
 * Returns this application's random key from the keyring, "none" if it holds none yet, or undefined when there is no
 * keyring or it stays locked.
 * https://specifications.freedesktop.org/secret-service-spec/latest/
 */
export const findKeyInKeyring = (bus: Bus, request: KeyRequest): Promise<Buffer | "none" | undefined> =>
  withKeyring(bus, async (session) => (await findKey(bus, session, request)) ?? "none");

/** The same, but stores a key if there is none. */
export const createKeyInKeyring = (bus: Bus, request: KeyRequest): Promise<Buffer | undefined> =>
  withKeyring(bus, async (session) => {
    const stored = await findKey(bus, session, request);
    if (stored !== undefined) return stored;
    await storeKey(bus, session, request);
    // Another instance may have stored a key at the same moment. Both use the older one.
    return findKey(bus, session, request);
  });

async function withKeyring<Answer>(
  bus: Bus,
  ask: (session: Session) => Promise<Answer>,
): Promise<Answer | undefined> {
  try {
    return await ask(await openSession(bus));
  } catch (error) {
    if (error instanceof BusError) return undefined;
    throw error;
  }
}

/** An object path in the keyring; "/" means none. */
type Path = string;
type Secret = [session: Path, parameters: Buffer, value: Buffer, contentType: string];

async function findKey(bus: Bus, session: Session, request: KeyRequest): Promise<Buffer | undefined> {
  const search = { takes: "a{ss}", args: [attributes(request)], answers: "aoao" };
  const [unlocked, locked] = await bus.call<[Path[], Path[]]>({ ...service("SearchItems"), ...search });
  if (unlocked.length + (request.mayUnlock ? locked.length : 0) === 0) return undefined;
  if (unlocked.length === 0) await unlock(bus, locked, request.onPrompt);

  const items = [...unlocked, ...locked].sort((a, b) => a.localeCompare(b, "en", { numeric: true }));
  const [secrets] = await bus.call<[[Path, Secret][]]>({
    ...service("GetSecrets"),
    takes: "aoo",
    args: [items, session.path],
    answers: "a{o(oayays)}",
  });
  const keys = new Map(secrets.map(([item, secret]) => [item, session.open(secret)]));
  return items.map((item) => keys.get(item)).find((key) => key?.length === request.keyBytes);
}

async function storeKey(bus: Bus, session: Session, request: KeyRequest): Promise<void> {
  const collection = await openCollection(bus, request);
  const item = "org.freedesktop.Secret.Item";
  const [, prompt] = await bus.call<[Path, Path]>({
    ...service("CreateItem"),
    path: collection,
    interface: "org.freedesktop.Secret.Collection",
    takes: "a{sv}(oayays)b",
    args: [
      [
        [`${item}.Label`, ["s", request.application]],
        [`${item}.Attributes`, ["a{ss}", attributes(request)]],
      ],
      session.seal(randomBytes(request.keyBytes)),
      false,
    ],
    answers: "oo",
  });
  await askPerson(bus, prompt, request.onPrompt);
}

async function openCollection(bus: Bus, request: KeyRequest): Promise<Path> {
  const readAlias = { ...service("ReadAlias"), takes: "s", args: ["default"], answers: "o" };
  const [existing] = await bus.call<[Path]>(readAlias);
  if (existing !== "/") {
    await unlock(bus, [existing], request.onPrompt);
    return existing;
  }
  // The question for a password names the keyring, but not who asks. So this one is ours alone, not the default.
  const label = [["org.freedesktop.Secret.Collection.Label", ["s", request.application]]];
  const create = { takes: "a{sv}s", args: [label, ""], answers: "oo" };
  const [created, prompt] = await bus.call<[Path, Path]>({ ...service("CreateCollection"), ...create });
  const result = await askPerson(bus, prompt, request.onPrompt);
  return created === "/" ? String(result) : created;
}

async function unlock(bus: Bus, paths: readonly Path[], onPrompt: () => void): Promise<void> {
  const takes = { takes: "ao", args: [paths], answers: "aoo" };
  const [, prompt] = await bus.call<[Path[], Path]>({ ...service("Unlock"), ...takes });
  await askPerson(bus, prompt, onPrompt);
}

/** Shows the keyring's prompt. Rejects with a `BusError` when the person dismisses it. */
async function askPerson(bus: Bus, prompt: Path, onPrompt: () => void): Promise<unknown> {
  if (prompt === "/") return undefined;
  onPrompt();
  const promptInterface = "org.freedesktop.Secret.Prompt";
  let stop = () => {};
  const answer = new Promise<unknown[]>((resolve) => {
    stop = bus.onSignal({ path: prompt, interface: promptInterface, member: "Completed" }, resolve);
  });
  try {
    const ask = { ...service("Prompt"), path: prompt, interface: promptInterface, takes: "s", args: [""] };
    await bus.call(ask);
    const [isDismissed, result] = (await Promise.race([answer, bus.closed])) ?? [true];
    if (isDismissed) throw new BusError("org.freedesktop.Secret.Error.IsLocked", "The keyring stays locked");
    return unwrapVariant(result);
  } finally {
    stop();
  }
}

const service = (member: string) => ({
  destination: "org.freedesktop.secrets",
  path: "/org/freedesktop/secrets",
  interface: "org.freedesktop.Secret.Service",
  member,
});

const attributes = ({ application }: KeyRequest) => Object.entries({ application, purpose: "master-key" });

interface Session {
  readonly path: Path;
  seal(value: Buffer): Secret;
  open(secret: Secret): Buffer;
}

/** Secrets cross the bus encrypted, so that a program which watches it learns nothing. */
async function openSession(bus: Bus): Promise<Session> {
  const exchange = getDiffieHellman("modp2");
  const [output, path] = await bus.call<[unknown, Path]>({
    ...service("OpenSession"),
    takes: "sv",
    args: ["dh-ietf1024-sha256-aes128-cbc-pkcs7", ["ay", exchange.generateKeys()]],
    answers: "vo",
  });
  const shared = exchange.computeSecret(unwrapVariant(output) as Buffer);
  const key = Buffer.from(hkdfSync("sha256", shared, "", "", 16));
  return {
    path,
    seal(value) {
      const start = randomBytes(16);
      const cipher = createCipheriv("aes-128-cbc", key, start);
      // As text, because some keyrings show their entries to people.
      const sealed = Buffer.concat([cipher.update(value.toString("base64")), cipher.final()]);
      return [path, start, sealed, "text/plain"];
    },
    open([, start, sealed]) {
      try {
        const decipher = createDecipheriv("aes-128-cbc", key, start);
        const text = Buffer.concat([decipher.update(sealed), decipher.final()]).toString();
        return Buffer.from(text, "base64");
      } catch (error) {
        throw new BusError("org.freedesktop.DBus.Error.InvalidArgs", `Unreadable secret: ${error}`);
      }
    },
  };
}
