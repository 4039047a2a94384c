import { dialogStyle } from "../../dialogs/dialog-style.ts";

/** The view lies above the window's panels and below its pop-overs. */
export const viewStyle = `
${dialogStyle.replaceAll(":root", ":host")}
:host {
  position: fixed; z-index: 10; overflow: clip; border-radius: 8px; color: var(--text); user-select: none;
  font: 13px/1.45 "Inter", "SF Pro Text", "Segoe UI", "Noto Sans", system-ui, sans-serif;
}
canvas { position: absolute; top: 0; background: #fff; touch-action: none; }
textarea { position: absolute; width: 1px; height: 16px; padding: 0; border: 0; opacity: 0; pointer-events: none; }
.backdrop { position: absolute; inset: 0; }
.backdrop:has(form) { display: flex; align-items: start; justify-content: center; padding: 24px 16px; background: rgb(0 0 0 / 35%); }
form, select {
  border: 1px solid var(--line); border-radius: 9px; background: var(--surface); color: var(--text);
  box-shadow: 0 8px 28px rgb(0 0 0 / 18%);
}
form { display: flex; flex-direction: column; gap: 10px; width: 380px; max-width: 100%; max-height: 100%; padding: 16px; }
form strong { overflow-wrap: anywhere; }
form p { margin: 0; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text; }
form input { flex: none; height: 30px; padding: 0 10px; border: 1px solid var(--line); border-radius: 8px; background: none; }
select { position: absolute; padding: 4px; overflow: auto; font: inherit; }
select:focus-visible { outline: none; }
option { height: 24px; padding: 3px 8px; border-radius: 5px; overflow: hidden; text-overflow: ellipsis; }
option:checked { background: linear-gradient(var(--chosen), var(--chosen)); color: var(--text); -webkit-text-fill-color: var(--text); }
option:enabled:hover { background-color: var(--hover); }
optgroup { color: var(--muted); line-height: 24px; }
optgroup option:enabled { color: var(--text); }
`;
