import type { Page } from "playwright-core";
import { median } from "./median.ts";

/**
 * Milliseconds from the last key or click of `act` until an element of that selector holds the text and the
 * browser has had the time to draw it. Measured in the page.
 */
export async function timeToText(
  page: Page,
  selector: string,
  text: string,
  act: () => Promise<unknown>,
): Promise<number> {
  await page.evaluate(`window.timeToText = new Promise((resolve) => {
    let start = performance.now();
    const ending = new AbortController();
    for (const type of ["keydown", "click"]) {
      addEventListener(type, (event) => (start = event.timeStamp), { capture: true, signal: ending.signal });
    }
    const observer = new MutationObserver(() => {
      const elements = [...document.querySelectorAll(${JSON.stringify(selector)})];
      if (!elements.some((element) => element.textContent.includes(${JSON.stringify(text)}))) return;
      observer.disconnect();
      ending.abort();
      setTimeout(() => resolve(performance.now() - start));
    });
    observer.observe(document.body, { subtree: true, childList: true, characterData: true });
  }), undefined`);
  await act();
  return page.evaluate<number>("window.timeToText");
}

/** Types into what has the focus. */
export async function keyToCharacter(page: Page, selector: string): Promise<number> {
  const times: number[] = [];
  let typed = "";
  for (const key of "qzqzjxjxkwkwvqv") {
    typed += key;
    times.push(await timeToText(page, selector, typed, () => page.keyboard.press(key)));
    await page.waitForTimeout(70);
  }
  return median(times);
}
