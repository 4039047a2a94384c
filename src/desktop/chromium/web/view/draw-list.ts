import type { Size } from "../../../web-pages.ts";
import type { createElement } from "../../dialogs/page-elements.ts";
import type { SendToShell, ShownList } from "./view-messages.ts";

/** Where the page's picture lies in the view. */
export interface PictureLayout {
  readonly scale: number;
  readonly leftOffset: number;
  readonly area: Size;
}

/**
 * Draws the options of a page's select as a list box, which provides arrow keys and type-ahead. It is
 * serialised into the window and may use nothing but its arguments.
 */
export function drawList(
  { id, box, options, selectedIndex }: ShownList,
  { scale, leftOffset, area }: PictureLayout,
  create: typeof createElement,
  send: SendToShell,
) {
  const rowHeight = 24;
  const frame = 10;
  const list = create("select", { size: 2, ariaLabel: options[selectedIndex]?.text ?? "" });
  let parent: HTMLElement = list;
  let rows = 0;
  options.forEach(({ text, group, isDisabled, isHidden }, index) => {
    if (group !== (options[index - 1]?.group ?? "")) {
      parent = group ? list.appendChild(create("optgroup", { label: group })) : list;
      if (group) rows++;
    }
    parent.append(create("option", { text, disabled: isDisabled, hidden: isHidden }));
    if (!isHidden) rows++;
  });
  list.selectedIndex = selectedIndex;

  const above = Math.max(0, box.y * scale);
  const below = Math.max(0, area.height - (box.y + box.height) * scale);
  const wanted = Math.min(rows, 14) * rowHeight + frame;
  const opensDown = below >= wanted || below >= above;
  const height = Math.min(wanted, Math.max(opensDown ? below : above, rowHeight + frame));
  const width = Math.min(area.width, Math.max(box.width * scale + frame, 160));
  Object.assign(list.style, {
    left: `${Math.max(0, Math.min(leftOffset + box.x * scale, area.width - width))}px`,
    top: `${opensDown ? area.height - below : above - height}px`,
    width: `${width}px`,
    height: `${height}px`,
  });

  const close = (index?: number) => send({ kind: "list", id, index });
  const choose = () => close(list.selectedIndex < 0 ? undefined : list.selectedIndex);
  list.onclick = ({ target }) => {
    if (target instanceof HTMLOptionElement && !target.disabled) choose();
  };
  list.onkeydown = (event) => {
    event.stopPropagation();
    if (!["Enter", "Tab", "Escape"].includes(event.key)) return;
    event.preventDefault();
    if (event.key === "Escape") close();
    else choose();
  };
  // This also fires after a choice, and is then ignored because the list's id is no longer current.
  list.onblur = () => close();
  const element = create("div", { className: "backdrop" }, list);
  element.onmousedown = (event) => {
    if (event.target !== element) return;
    event.preventDefault();
    close();
  };
  return { element, focused: list };
}
