import { createPrivateKey, createPublicKey } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import repository from "../package.json" with { type: "json" };
import { isVersion } from "../src/main/core/updates/choose-update.ts";
import { isAllowedGatewayUrl } from "../src/main/handlers/support/gateway-address.ts";
import { errorMessage } from "../src/shared/errors.ts";
import { BuildFailure } from "./find-build.mjs";
import { listMissingTranslations } from "./locales/check.ts";
import { createArchive, writeFeed } from "./package/archive.ts";

/**
 * Packs the application for this system: npm run package [-- OPTIONS]
 *
 *   --out DIR           where the archive goes; "build/package" by default
 *   --version VERSION   in place of the one in package.json
 *   --gateway URL       the gateway that a new installation connects to
 *   --signing-key FILE  an Ed25519 private key as PEM. The build then accepts updates that are signed with it,
 *                       and DIR becomes an update feed.
 *   --store             for a store, which delivers the updates itself
 */
export async function run(args: readonly string[]): Promise<void> {
  const { values } = parseArgs({
    args: [...args],
    options: {
      out: { type: "string", default: join(import.meta.dirname, "../build/package") },
      version: { type: "string", default: repository.version },
      gateway: { type: "string" },
      "signing-key": { type: "string" },
      store: { type: "boolean" },
    },
  });
  const { version, gateway, "signing-key": keyFile } = values;
  if (!isVersion(version))
    throw new BuildFailure(`"${version}" is no version, such as 1.2.0 or 1.2.0-beta.1.`);
  if (gateway !== undefined && !isAllowedGatewayUrl(gateway)) {
    throw new BuildFailure(
      `"${gateway}" is no address that begins with https://, or leads to this computer.`,
    );
  }
  const privateKey = keyFile && (await readSigningKey(keyFile));
  const missing = await listMissingTranslations();
  if (missing.length > 0)
    throw new BuildFailure(`Some texts have no translation; see "npm run worksheet":\n${missing.join("\n")}`);

  const archive = await createArchive(resolve(values.out), {
    version,
    gatewayUrl: gateway?.replace(/\/+$/, ""),
    updatePublicKey: privateKey && publicKeyOf(privateKey),
    isStoreBuild: values.store,
  });
  if (privateKey) await writeFeed(archive, version, privateKey);
  else console.error("Without --signing-key this build shows new versions, but installs none.");
  console.log(archive);
}

async function readSigningKey(path: string): Promise<string> {
  try {
    const text = await readFile(path, "utf8");
    if (createPrivateKey(text).asymmetricKeyType === "ed25519") return text;
  } catch (error) {
    throw new BuildFailure(`The signing key can't be read: ${errorMessage(error)}`);
  }
  throw new BuildFailure("The signing key must be an Ed25519 key: openssl genpkey -algorithm ed25519");
}

const publicKeyOf = (privateKey: string): string =>
  createPublicKey(privateKey).export({ type: "spki", format: "pem" }).toString();
