/** Shown until the page has painted. */
export const dialogBackgrounds = { light: "#ffffff", dark: "#242422" } as const;

/** The application's styling, for the few elements that dialogs have. */
export const dialogStyle = `
:root {
  color-scheme: light dark;
  --surface: ${dialogBackgrounds.light}; --hover: #f0efeb; --line: #dddbd4; --text: #1d1c1a; --muted: #6f6c64;
  --accent: #0f9f6e; --primary: #0b7f58; --on-primary: #ffffff; --chosen: #e2f4ec;
  --warning: #8f6200; --warning-soft: #fbf1da; --error: #b3362a; --error-soft: #fbeae7;
}
@media (prefers-color-scheme: dark) {
  :root {
    --surface: ${dialogBackgrounds.dark}; --hover: #2e2e2b; --line: #3c3c38; --text: #ecebe6; --muted: #a5a299;
    --accent: #2dbf8a; --primary: #2dbf8a; --on-primary: #0d1f18; --chosen: #173a2d;
    --warning: #e5b455; --warning-soft: #362a12; --error: #f08b7f; --error-soft: #3d211d;
  }
}
* { box-sizing: border-box; }
body {
  margin: 0; background: var(--surface); color: var(--text); cursor: default; user-select: none;
  font: 13px/1.45 "Inter", "SF Pro Text", "Segoe UI", "Noto Sans", system-ui, sans-serif;
}
button, input { margin: 0; font: inherit; color: inherit; }
button {
  height: 30px; min-width: 72px; padding: 0 14px; border: 1px solid var(--line); border-radius: 8px;
  background: var(--surface); font-weight: 500; white-space: nowrap;
}
button:hover { background: var(--hover); }
button:disabled { opacity: 0.5; }
button.primary { border-color: transparent; background: var(--primary); color: var(--on-primary); }
:focus { outline: none; }
:focus-visible { outline: 2px solid color-mix(in srgb, var(--accent) 65%, transparent); outline-offset: 1px; }
.buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; }
`;
