import { once } from "node:events";
import { type Driving, startDriving } from "../tests/support/driving.ts";
import { loadScript } from "./load-script.ts";

type Script = (driving: Driving) => unknown;

/**
 * Runs a script against the real application: npm run drive -- FILE. The default export of FILE gets a
 * `Driving`; its result is printed as JSON on the last line.
 */
export async function run([file]: readonly string[]): Promise<void> {
  if (!file) throw new Error("Which script? npm run drive -- FILE");
  const script = await loadScript(file);
  if (typeof script !== "function") throw new Error(`The default export of ${file} is no function.`);
  const answer = await drive(script as Script);
  console.log(JSON.stringify(answer) ?? "null");
}

async function drive(script: Script): Promise<unknown> {
  await using driving = await startDriving();
  try {
    return await Promise.race([script(driving), interruption()]);
  } catch (error) {
    const pictures = await driving.application.savePictures("drive").catch(() => []);
    if (pictures.length > 0) console.error(`This is what the windows showed: ${pictures.join(", ")}`);
    throw error;
  }
}

/** Interrupting a hanging script shows what it was waiting for, and cleans up. */
async function interruption(): Promise<never> {
  await Promise.race([once(process, "SIGINT"), once(process, "SIGTERM")]);
  throw new Error("The script was interrupted.");
}
