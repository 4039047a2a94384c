import { Component, type ReactNode } from "react";

type Selected = Pick<Selection, "anchorNode" | "anchorOffset" | "focusNode" | "focusOffset">;

/**
 * Lets a person select text that is still growing. React replaces the whole content of a text node, which
 * collapses a selection that begins or ends in it; this selects the same text again.
 */
export class KeepSelection extends Component<{ readonly children: ReactNode }> {
  override getSnapshotBeforeUpdate(): Selected | null {
    const selection = document.getSelection();
    if (!selection || selection.isCollapsed) return null;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    return { anchorNode, anchorOffset, focusNode, focusOffset };
  }

  override componentDidUpdate(_props: unknown, _state: unknown, before: Selected | null): void {
    const selection = document.getSelection();
    if (!before || !selection || isSame(before, selection)) return;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = before;
    if (!isPlace(anchorNode, anchorOffset) || !isPlace(focusNode, focusOffset)) return;
    selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  }

  override render(): ReactNode {
    return this.props.children;
  }
}

const isSame = (one: Selected, other: Selected): boolean =>
  one.anchorNode === other.anchorNode &&
  one.anchorOffset === other.anchorOffset &&
  one.focusNode === other.focusNode &&
  one.focusOffset === other.focusOffset;

/** The text may have been laid out anew, or have become shorter. */
const isPlace = (node: Node | null, offset: number): node is Node =>
  node?.isConnected === true && offset <= (node.nodeValue ?? node.childNodes).length;
