/** The built-in browser as every window shows it. */
export interface BrowserState {
  readonly tabs: readonly BrowserTabInfo[];
  readonly activeId: string | null;
  readonly agent: BrowserAgentBadge | null;
  readonly takeover: TakeoverRequest | null;
}

export interface BrowserTabInfo {
  readonly id: string;
  readonly url: string;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly error?: string;
}

/** An agent has just acted in the browser. */
export interface BrowserAgentBadge {
  readonly threadId: string;
  readonly action: string;
  readonly at: number;
}

/** An agent waits until the person has done a step in the page. */
export interface TakeoverRequest {
  readonly threadId: string;
  readonly reason: string;
}

/** Where a window shows the page, in its CSS pixels. */
export interface BrowserBounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export const browserCommands = ["back", "forward", "reload", "stop", "devtools", "external"] as const;
export type BrowserCommand = (typeof browserCommands)[number];
