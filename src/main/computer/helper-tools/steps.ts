import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import type { Message } from "../helper/connection.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import { menuItemList, type WindowTarget } from "./helper-records.ts";
import { getWindowState, type WindowUse } from "./read-window.ts";
import type { HelperUse } from "./running-apps.ts";

const number = z.number().optional();
const text = z.string().optional();

export const stepFields = {
  element: number,
  x: number,
  y: number,
  to_x: number,
  to_y: number,
  text,
  value: text,
  key: text,
  direction: text,
  amount: number,
  name: text,
  seconds: number,
  path: z.array(z.string()).optional(),
};

/** A script's steps may also carry an element's label, and the address of "go". */
export const anyStep = z.object({ action: z.string().default(""), ...stepFields, label: text, url: text });
export type Step = z.infer<typeof anyStep>;

const placeOf = ({ element, x, y }: Step) => (element === undefined ? { x, y } : { element });

const requestsByAction = new Map<string, (step: Step) => readonly [method: string, params: Message]>([
  ["click", (step) => ["click", placeOf(step)]],
  ["double_click", (step) => ["click", { ...placeOf(step), count: 2 }]],
  ["right_click", (step) => ["click", { ...placeOf(step), button: "right" }]],
  ["set_value", ({ element, value, text }) => ["set_value", { element, value: value ?? text ?? "" }]],
  ["type", ({ element, text = "" }) => ["type_text", { element, text }]],
  ["paste", ({ element, text, value }) => ["paste", { element, text: text ?? value ?? "" }]],
  ["select_text", ({ element, text = "" }) => ["select_text", { element, text }]],
  ["key", ({ key = "" }) => ["press_key", { key }]],
  [
    "scroll",
    (step) => ["scroll", { ...placeOf(step), direction: step.direction ?? "down", amount: step.amount ?? 5 }],
  ],
  ["drag", ({ x, y, to_x, to_y }) => ["drag", { from_x: x, from_y: y, to_x, to_y }]],
  ["perform", ({ element, name = "" }) => ["perform_action", { element, action: name }]],
  ["activate", () => ["activate", {}]],
  ["menu", ({ path = [] }) => ["menu", { path }]],
]);

export async function runHelperStep(
  { helper, signal }: HelperUse,
  target: WindowTarget,
  step: Step,
): Promise<void> {
  if (step.action === "wait") {
    return wait(1_000 * Math.min(10, Math.max(0.2, step.seconds ?? 1)), undefined, { signal });
  }
  const request = requestsByAction.get(step.action)?.(step);
  if (!request) throw new ComputerHelperError(`unknown action "${step.action}"`);
  const [method, params] = request;
  await helper.call(method, { ...(method === "menu" ? menuTarget(target) : target), ...params }, { signal });
}

/** On macOS the menu bar belongs to the application, so a window is named only by its id. */
const menuTarget = ({ pid, window_id }: WindowTarget) => ({ pid, window_id });

export async function listMenuItems(
  { helper, signal }: HelperUse,
  target: WindowTarget,
  path: readonly string[],
) {
  return menuItemList.parse(await helper.call("menu_items", { ...menuTarget(target), path }, { signal }));
}

/**
 * Returns the step with what it will really act on: the element's own label, or the full title of the menu item.
 * A model may give a bare number, a wrong label or the beginning of a title.
 */
export async function withRealNames(use: WindowUse, target: WindowTarget, step: Step): Promise<Step> {
  const { action, element, path = [] } = step;
  if (element !== undefined && ["click", "double_click", "perform"].includes(action)) {
    return { ...step, label: await readLabel(use, target, element) };
  }
  const title = path.at(-1);
  if (action !== "menu" || title === undefined) return step;
  const parents = path.slice(0, -1);
  const titles = (await listMenuItems(use, target, parents)).map((item) => item.title);
  const wanted = normalTitle(title);
  const full =
    titles.find((each) => normalTitle(each) === wanted) ??
    titles.find((each) => normalTitle(each).startsWith(wanted));
  if (full === undefined)
    throw new ComputerHelperError(`no menu item "${title}"; items here: ${titles.join(", ")}`);
  return { ...step, path: [...parents, full] };
}

async function readLabel(use: WindowUse, target: WindowTarget, element: number): Promise<string | undefined> {
  // Our own helper returns that element alone. The macOS helper returns all.
  const { items } = await getWindowState(use, target, {
    tree: true,
    structured: true,
    max_elements: 3000,
    element,
  });
  const item = items.find(({ id }) => id === element);
  if (!item) throw new ComputerHelperError(`element ${element} is gone; read the window again`);
  return item.label;
}

/** As in the helper. In Turkish, "I" and "ı", and "İ" and "i" are pairs. */
const normalTitle = (title: string): string =>
  title
    .replaceAll("&", "")
    .replaceAll("…", "...")
    .trim()
    .toLowerCase()
    .replaceAll("\u0307", "")
    .replaceAll("ı", "i");
