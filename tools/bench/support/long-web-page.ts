import { chromium } from "playwright-core";
import { findBrowser } from "../../../src/desktop/chromium/find-browser.ts";

const row = (index: number) =>
  `<tr><td><a href="/orders/${index}">Order ${index}</a><td>Ordered by customer ${index * 7}<td><input aria-label="Note ${index}"><td><button>Ship</button>`;

/** A table of 1,000 rows. A press of the mouse changes the colour of its heading, and a key makes it scroll. */
export const longWebPage = `<title>Orders</title><h1>Orders</h1>
  <table>${Array.from({ length: 1_000 }, (_, index) => row(index)).join("")}</table>
  <script>
    let presses = 0;
    onmousedown = () => (document.querySelector("h1").style.background = presses++ % 2 ? "gold" : "skyblue");
    const scrollOn = () => (scrollBy(0, 8), requestAnimationFrame(scrollOn));
    onkeydown = scrollOn;
  </script>`;

/** The same Chromium as ours, driven by playwright-core. */
export const launchReference = () => chromium.launch({ executablePath: findBrowser() });
