/*
 * Draws one tool call in a conversation as a card: a head that opens and closes the details, tags
 * for its state, a picture if there is one, and the approval prompt while the call waits. The
 * wording comes from describeToolCall, and the item's status picks between the running and the
 * finished phrase. Skill calls without a request shrink to a single line. Where the item has a
 * preview, its fields replace those of the item in the prompt and in the opened body, but not in
 * the head.
 */
import { memo } from "react";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools, editTools, toolNames } from "../../../shared/threads/tool-names.ts";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { CheckIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { durationText } from "../duration-text.ts";
import { useRememberedState } from "../remembered-state.ts";
import { ApprovalPrompt, type ApprovalPromptProps } from "./approval-prompt.tsx";
import { CutText } from "./cut-text.tsx";
import { describeToolCall, isSkillTool, skillName, type ToolDescriptor } from "./describe-tool-call.ts";
import { PatchView } from "./patch-view.tsx";
import { showHiddenCharacters } from "./show-hidden-characters.ts";
import styles from "./tool-card.module.css";
import { toolInputText } from "./tool-input.ts";
import { UndoMovesControl } from "./undo-moves-control.tsx";

/**
 * The two omitted props are made by the card itself: it lays the preview over the request and
 * works out the descriptor.
 */
export interface ToolCardProps extends Omit<ApprovalPromptProps, "approval" | "descriptor"> {
  /** The request of this call, while it waits for the person. */
  readonly approval?: ApprovalRequest | undefined;
}

/**
 * In milliseconds: a call of 99 shows no duration, one of 100 does.
 */
const shortestToldMs = 100;

/**
 * memo compares the props shallowly, so a changed call has to arrive as a new item object; one
 * changed in place wouldn't be drawn again.
 */
export const ToolCard = memo(function ToolCard({ approval, ...answers }: ToolCardProps) {
  const { item, root } = answers;
  const { t } = useLocale();
  // Remembered under the item's id, so each call keeps its own open state.
  const [isOpen, setIsOpen] = useRememberedState(`tool ${item.id}`, false);
  // Must stay below the hooks: a request can come and go between renders, and React needs the same
  // hooks in the same order each time. With a request the full card is needed, as the line has no
  // place for a prompt.
  if (isSkillTool(item.toolName) && !approval) return <SkillLine item={item} />;

  const { toolName, status, thumb, output } = item;
  const descriptor = describeToolCall(item, root);
  // Both halves are needed. A request left over after the status has moved on shows no prompt, and
  // a waiting call without one shows just its tag. The check also tells TypeScript that approval
  // is set wherever isAwaiting holds.
  const isAwaiting = status === "awaiting" && approval !== undefined;
  // The prompt shows the command.
  const detail = isAwaiting && commandTools.has(toolName) ? "" : descriptor.detail;
  // In the prompt, item comes after the spread answers so that the version with the preview wins;
  // spreading a missing preview adds nothing. The key makes a new request start with a fresh
  // prompt instead of the state of the one before.
  return (
    <div
      className={joinClasses(
        styles.card,
        isAwaiting && styles.awaiting,
        isAwaiting && approval.critical && styles.critical,
        status === "error" && styles.failed,
      )}
    >
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        title={t(isOpen ? "panel.thread.hideDetails" : "panel.thread.showDetails")}
        onClick={() => setIsOpen(!isOpen)}
      >
        <StatusIcon item={item} icon={descriptor.icon} />
        <span className={styles.verb}>{status === "running" ? descriptor.active : descriptor.verb}</span>
        {detail && (
          <OneLine kind="name" className={styles.detail} title={detail}>
            {showHiddenCharacters(detail)}
          </OneLine>
        )}
        <Tags item={item} />
        <DisclosureChevron className={styles.chevron} />
      </button>
      {thumb && (
        <div className={styles.thumb}>
          <img src={thumb} alt="" draggable={false} />
          {status === "done" && (
            <span className={styles.badge}>
              <CheckIcon size={11} />
            </span>
          )}
        </div>
      )}
      {isAwaiting && (
        <ApprovalPrompt
          key={approval.approvalId}
          {...answers}
          item={{ ...item, ...item.preview }}
          approval={{ ...approval, ...item.preview }}
          descriptor={descriptor}
        />
      )}
      {toolName === toolNames.organizeFiles && status === "done" && output !== undefined && (
        <UndoMovesControl output={output} />
      )}
      {isOpen && <Body item={item} root={root} />}
    </div>
  );
});

/**
 * There is nothing to open here: input, output and error aren't shown.
 */
function SkillLine({ item: { input, status } }: { readonly item: ToolItem }) {
  const { t } = useLocale();
  const name = skillName(input);
  const isRunning = status === "running";
  // Two questions pick the text: is there a name, and is the call still running. Every other
  // status uses the finished wording.
  const text = name
    ? t(isRunning ? "panel.thread.skillLoadingEllipsis" : "panel.thread.skillUsed", { name })
    : t(isRunning ? "panel.thread.skillsLoadingEllipsis" : "panel.thread.tool.skillsLoaded");
  return (
    <div className={styles.skill}>
      <SparkIcon size={14} />
      <span>{text}</span>
    </div>
  );
}

/**
 * The prop is renamed to ToolIcon because JSX takes a lower-case name for an HTML element.
 */
function StatusIcon({
  item,
  icon: ToolIcon,
}: {
  readonly item: ToolItem;
  readonly icon: ToolDescriptor["icon"];
}) {
  const { t } = useLocale();
  // A call that waits for approval keeps its icon; the spinner is for running alone.
  if (item.status !== "running") return <ToolIcon size={14} className={styles.icon} />;
  return (
    <span role="img" aria-label={t("panel.thread.runningAria")} className={styles.spinner}>
      <Spinner size={12} />
    </span>
  );
}

/**
 * The tags for waiting, error, denied and the duration exclude each other, as each needs its own
 * status. The one for automatic approval can stand beside any of them.
 */
function Tags({ item }: { readonly item: ToolItem }) {
  const { t } = useLocale();
  // A missing duration counts as 0, which is below the limit and shows nothing.
  const { toolName, status, autoApproved, durationMs = 0 } = item;
  return (
    <>
      {status === "awaiting" && (
        <span className={joinClasses(styles.tag, styles.waiting)}>
          {t(
            toolName === toolNames.requestUserTakeover
              ? "panel.thread.tool.takeoverActive"
              : "panel.thread.awaitingApproval",
          )}
        </span>
      )}
      {status === "error" && (
        <span className={joinClasses(styles.tag, styles.bad)}>{t("panel.thread.errorTag")}</span>
      )}
      {status === "denied" && <span className={styles.tag}>{t("panel.thread.deniedTag")}</span>}
      {autoApproved && (
        <span className={styles.tag} title={t("panel.thread.autoApprovedTitle")}>
          {t("panel.thread.autoApprovedTag")}
        </span>
      )}
      {status === "done" && durationMs >= shortestToldMs && (
        <span className={styles.duration}>{durationText(durationMs)}</span>
      )}
    </>
  );
}

/**
 * Limits for one block in the opened body, input and result each on their own; whichever is
 * reached first applies.
 */
const longestLines = 1_000;
const longestText = 100_000;

function Body({ item, root }: { readonly item: ToolItem; readonly root?: string | undefined }) {
  const { t } = useLocale();
  // The preview is spread last, so the body shows the same input as the prompt above it.
  const { input, toolName, output, error } = { ...item, ...item.preview };
  const text = toolInputText(input, toolName);
  // An error takes the place of the output, which isn't shown beside it. An empty error falls back
  // to the output, and if that is empty too, the section is left out.
  const result = error || output;
  return (
    <div className={styles.body}>
      <h4>{t("panel.thread.inputLabel")}</h4>
      {editTools.has(toolName) ? <PatchView text={text} root={root} /> : <Output text={text} />}
      {result && (
        <>
          <h4>{t(error ? "panel.thread.errorTag" : "panel.thread.outputLabel")}</h4>
          <Output text={result} isError={Boolean(error)} />
        </>
      )}
    </div>
  );
}

/**
 * Hidden characters are replaced after the cut, so the limits count the original text and the
 * drawn one can be longer. Long gaps stay as they are here, unlike in the approval prompt.
 */
function Output({ text, isError }: { readonly text: string; readonly isError?: boolean }) {
  return (
    <div className={joinClasses("selectable", styles.output, isError && styles.errorOutput)} dir="ltr">
      <CutText text={text} maxLines={longestLines} maxCharacters={longestText}>
        {(shown) => <pre>{showHiddenCharacters(shown)}</pre>}
      </CutText>
    </div>
  );
}
