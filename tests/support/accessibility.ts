import axe from "axe-core";
import type { Page } from "playwright-core";

/** What axe-core finds serious or critical on the screen as it is now, in both themes; one line for each element. */
export async function findBarriers(page: Page, mainWindow = page): Promise<readonly string[]> {
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe.source);
  const barriers = new Set<string>();
  for (const theme of ["dark", "light"] as const) {
    await mainWindow.evaluate((given) => window.orvane.setPreferences({ theme: given }), theme);
    await page.waitForFunction((given) => matchMedia(`(prefers-color-scheme: ${given})`).matches, theme);
    for (const barrier of await page.evaluate(check)) barriers.add(barrier);
  }
  return [...barriers];
}

/** Runs in the page. */
async function check(): Promise<string[]> {
  // A colour in the middle of its transition would be judged as it stands.
  for (const animation of document.getAnimations()) {
    if (animation.effect?.getComputedTiming().iterations !== Number.POSITIVE_INFINITY) animation.finish();
  }
  const rules = { "label-content-name-mismatch": { enabled: true } };
  const { axe: checker } = window as unknown as { axe: typeof axe };
  const { violations } = await checker.run({ resultTypes: ["violations"], rules });
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) =>
      nodes.map(({ html, any }) => `${id}: ${html.slice(0, 120)} ${any[0]?.message ?? ""}`),
    );
}
