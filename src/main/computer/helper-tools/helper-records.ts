/** What the helper answers, as far as the tools rely on it. */
import { z } from "zod";

const size = z.array(z.number()).optional();
/** Names one window for as long as it is open. The macOS helper gives none. */
const windowId = z.string().optional();

const windowSummary = z.object({
  window: z.number(),
  id: windowId,
  title: z.string().default(""),
  size,
  minimized: z.boolean().optional(),
});

const appSummary = z.object({
  name: z.string(),
  bundleId: z.string().default(""),
  pid: z.number(),
  active: z.boolean().default(false),
  windows: z.array(windowSummary).default([]),
});

const element = z.looseObject({
  id: z.number(),
  role: z.string(),
  label: z.string().optional(),
  value: z.unknown().optional(),
  focused: z.boolean().optional(),
  frame: z.array(z.number()).optional(),
});

const picture = z.object({
  data: z.string(),
  mediaType: z.string(),
  width: z.number(),
  height: z.number(),
  scale: z.number().optional(),
});

export const appList = z.array(appSummary);
export const menuItemList = z.array(z.looseObject({ title: z.string() }));
export const windowState = z.object({
  window: z.number().optional(),
  id: windowId,
  title: z.string().default(""),
  size,
  elements: z.number().default(0),
  truncated: z.boolean().optional(),
  diff: z.boolean().optional(),
  tree: z.string().default(""),
  items: z.array(element).default([]),
  screenshot: picture.optional(),
});

export type HelperAppSummary = z.infer<typeof appSummary>;
export type HelperWindowSummary = z.infer<typeof windowSummary>;
export type HelperElement = z.infer<typeof element>;
export type WindowPicture = z.infer<typeof picture>;
export type WindowStateReply = z.infer<typeof windowState>;

/** The window that a request names. */
export interface WindowTarget {
  readonly pid: number;
  /** Its place in the application's front-to-back order. */
  readonly window: number;
  readonly window_id?: string;
}
