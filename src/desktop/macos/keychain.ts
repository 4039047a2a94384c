import { randomBytes } from "node:crypto";
import { errorMessage } from "../../shared/errors.ts";
import { masterKeyBytes } from "../sealed-secrets.ts";
import { ProgramError, runProgram } from "./run-program.ts";

const account = "master-key";
/** The exit code of security(1) for errSecItemNotFound. */
const notFound = 44;
/** A locked keychain asks the person for its password. */
const timeoutMs = 5 * 60_000;

/**
 * Returns the random key that the login keychain holds for this application, and stores one the first time.
 * Returns undefined when the keychain refuses; a stored key is never replaced.
 */
export async function fetchKeyFromKeychain(
  service: string,
  env: NodeJS.ProcessEnv,
): Promise<Buffer | undefined> {
  try {
    const stored = await findKey(service, env);
    if (stored) return stored;
    // Another instance may store a key at the same moment. Then this fails, and both use the other's key.
    const failure = await storeKey(service, env).catch((error: unknown) => error);
    const key = await findKey(service, env);
    if (key) return key;
    throw failure ?? new Error("The key was not stored");
  } catch (error) {
    console.error(`The keychain is unavailable: ${errorMessage(error)}`);
    return undefined;
  }
}

async function findKey(service: string, env: NodeJS.ProcessEnv): Promise<Buffer | undefined> {
  try {
    const args = ["find-generic-password", "-s", service, "-a", account, "-w"];
    const key = Buffer.from(await runProgram("security", args, { env, timeoutMs }), "hex");
    if (key.length !== masterKeyBytes) throw new Error(`Its item "${service}" holds no key`);
    return key;
  } catch (error) {
    if (error instanceof ProgramError && error.exitCode === notFound) return undefined;
    throw error;
  }
}

/** The command goes to the program's input: its arguments are visible to every user of the computer. */
async function storeKey(service: string, env: NodeJS.ProcessEnv): Promise<void> {
  const quoted = `"${service.replace(/["\\]/g, "\\$&")}"`;
  const key = randomBytes(masterKeyBytes).toString("hex");
  const input = `add-generic-password -s ${quoted} -a ${account} -w ${key}\n`;
  await runProgram("security", ["-i"], { env, input, timeoutMs });
}
