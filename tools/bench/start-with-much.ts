/*
 * Compares how long the application takes to start with a large set of data and with almost none.
 * Both sets lie in the data folder under prefixed names, and swap renames one into place before a
 * start and back after it. The application must be killed before files are copied, changed or
 * renamed, so that it neither reads half a set nor writes over one.
 */
import { cp, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { median } from "./support/median.ts";
import { seedTasks } from "./support/seed-tasks.ts";

const rounds = 7;

/** Starts alternately with a thousand tasks and five megabytes of settings, and with no data. */
export async function measure(): Promise<readonly Measurement[]> {
  const gateway = await Gateway.open();
  const application = await Application.start([]);
  const { dataFolder } = application;
  // Both data sets are prepared side by side; one is moved into place before each start.
  const swap = async (kind: string, isTaken: boolean) => {
    for (const name of ["settings.json", "threads"]) {
      // For "much", taking the set renames "much settings.json" to "settings.json", and putting it
      // away does the reverse. A set must be put away before the other is taken, or the two would
      // collide.
      const [here, aside] = [join(dataFolder, name), join(dataFolder, `${kind} ${name}`)];
      await rename(isTaken ? aside : here, isTaken ? here : aside);
    }
  };
  try {
    const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
    await application.page.evaluate((given) => window.orvane.saveConnection(given), connection);
    await application.kill();
    // At this point the data holds little more than the connection, and this copy becomes the
    // "nothing" set.
    for (const name of ["settings.json", "threads"])
      await cp(join(dataFolder, name), join(dataFolder, `nothing ${name}`), { recursive: true });
    await seedTasks(application, { tasks: 1_000, projects: 20 });
    await application.kill();
    await fillSettings(join(dataFolder, "settings.json"));
    // Putting the large set away leaves the place free, as each turn of the loop expects.
    await swap("much", false);

    // The keys are also the prefixes of the file names, so the loop can pass them to swap.
    const times: Record<string, number[]> = { much: [], nothing: [] };
    for (let round = 0; round < rounds; round++) {
      for (const [kind, measured] of Object.entries(times)) {
        await swap(kind, true);
        await application.restart();
        await application.page.getByText("What should we work on?").waitFor();
        // The start counts as finished when the question is on the screen, not when the process or
        // the window exists.
        measured.push(Date.now() - application.startedAt);
        await application.kill();
        await swap(kind, false);
      }
    }
    const [ours, reference] = [median(times.much ?? []), median(times.nothing ?? [])];
    return [{ name: "start with much data", unit: "ms", ours, reference, goal: 1.2 }];
  } finally {
    await application.close();
    await gateway.close();
  }
}

/**
 * Each text has 9 times 660, so 5,940 characters, and 830 of them make about 4.9 million.
 */
async function fillSettings(path: string): Promise<void> {
  const settings = JSON.parse(await readFile(path, "utf8"));
  const instructions = "Be kind. ".repeat(660);
  const more = Array.from({ length: 830 }, (_, index) => ({
    path: `/nowhere/${index}`,
    name: `More ${index}`,
    instructions,
  }));
  // The existing projects stay in front and the other settings are kept, so the connection and the
  // seeded projects survive.
  await writeFile(path, JSON.stringify({ ...settings, projects: [...settings.projects, ...more] }, null, 2));
}
