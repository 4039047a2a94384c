/*
 * Picks the component for one item of a conversation by the item's kind and hands it the props
 * that this kind needs. It holds no state, and the memo around it compares props shallowly. An
 * unchanged item must therefore arrive as the same object, or its row renders again although it
 * looks the same.
 */
import { memo } from "react";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { AssistantMessage } from "../messages/assistant-message.tsx";
import { HookLine } from "../messages/hook-line.tsx";
import { type FallbackModel, NoticeCard } from "../messages/notice-card.tsx";
import { ReasoningBlock } from "../messages/reasoning-block.tsx";
import { UserMessage } from "../messages/user-message.tsx";
import { ToolCard } from "../tools/tool-card.tsx";

export interface ItemViewProps {
  readonly item: ThreadItem;
  readonly root: string;
  readonly running: boolean;
  /** The person's last message, or the last answer of an idle task. */
  readonly isLast: boolean;
  readonly isLive: boolean;
  /** Further steps of the same turn follow this text. */
  readonly isRemark: boolean;
  readonly undoOutput: string | undefined;
  readonly canContinue: boolean;
  readonly fallback: FallbackModel | undefined;
  /**
   * This and the two flags below reach tool cards alone, yet the memo compares them for every
   * kind: a change on another row renders that row again for nothing.
   */
  readonly approval: ApprovalRequest | undefined;
  readonly isPrimary: boolean;
  readonly canEscalate: boolean;
}

/** Renders again only when something about this one item changes. */
export const ItemView = memo(function ItemView(props: ItemViewProps) {
  const { item, root, running, isLast } = props;
  // The kind narrows the item's type, so each branch can read the fields that its kind has.
  switch (item.kind) {
    case "user":
      return <UserMessage item={item} running={running} isLast={isLast} />;
    case "assistant":
      // Gets single fields instead of the item. Branching is offered only while nothing is
      // running, so a start or stop renders these rows again.
      return (
        <AssistantMessage
          id={item.id}
          text={item.text}
          streaming={item.streaming}
          at={item.at}
          pinned={item.pinned}
          isLast={isLast}
          isRemark={props.isRemark}
          undoOutput={props.undoOutput}
          canBranch={!running}
        />
      );
    case "reasoning":
      return <ReasoningBlock id={item.id} text={item.text} isLive={props.isLive} />;
    case "tool":
      return (
        <ToolCard
          item={item}
          root={root}
          approval={props.approval}
          isPrimary={props.isPrimary}
          canEscalate={props.canEscalate}
        />
      );
    case "hook":
      return <HookLine item={item} />;
    case "notice":
      // The offers to continue or to switch to a fallback model belong to notices; other kinds
      // ignore these props.
      return <NoticeCard item={item} canContinue={props.canContinue} fallback={props.fallback} />;
  }
});
