import { type Driving, startDriving } from "../tests/support/driving.ts";
import { loadScript } from "./load-script.ts";

/**
 * Runs a script against the real application: npm run drive -- FILE. The default export of FILE gets a
 * `Driving`; what it answers is printed as JSON on the last line.
 */
export async function run([file]: readonly string[]): Promise<void> {
  if (!file) throw new Error("Which script? npm run drive -- FILE");
  const script = (await loadScript(file)) as (driving: Driving) => unknown;
  const answer = await drive(script);
  console.log(JSON.stringify(answer ?? null));
}

async function drive(script: (driving: Driving) => unknown): Promise<unknown> {
  await using driving = await startDriving();
  try {
    return await script(driving);
  } catch (error) {
    const pictures = await driving.application.savePictures("drive").catch(() => []);
    if (pictures.length > 0) console.error(`This is what the windows showed: ${pictures.join(", ")}`);
    throw error;
  }
}
