/*
 * Draws the prompt that asks the person to allow or refuse a tool call. PermissionPrompt first
 * settles whose input is shown, the item's or the request's, then builds a heading, an optional
 * summary, the reason and a view of the input, with the buttons last. Critical requests get their
 * own heading, icon, summary and answers. Text that comes from the call is passed through
 * showHiddenCharacters or showWithoutGaps before it is drawn, so that what is approved can be read
 * as it is.
 */
import { isMcpToolName, parseMcpToolName } from "../../../shared/settings/mcp-names.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { describeComputerStep } from "../../../shared/threads/computer-steps.ts";
import { commandTools, editTools, toolNames } from "../../../shared/threads/tool-names.ts";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { CheckIcon, CloseIcon, ShieldIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { approvalSubject } from "../approval-key.ts";
import styles from "./approval-prompt.module.css";
import type { ApprovalPromptProps } from "./approval-prompt.tsx";
import { approvalTargets } from "./approval-targets.ts";
import { ChoiceButton, type Choices } from "./choice-button.tsx";
import { CutText } from "./cut-text.tsx";
import { PatchView } from "./patch-view.tsx";
import { showHiddenCharacters, showWithoutGaps } from "./show-hidden-characters.ts";
import { toolInputText } from "./tool-input.ts";

/**
 * Limit of the preview before CutText shortens it.
 */
const previewCharacters = 3_000;
/** More than a line holds. */
const summaryCharacters = 300;

type PermissionPromptProps = ApprovalPromptProps & { readonly choices: Choices };

/** The agent asks to run a command, to change files, or to act outside of them. */
export function PermissionPrompt(props: PermissionPromptProps) {
  const { item, root, approval } = props;
  // bcp47 sets the casing rules for the first letter of the reason: in Turkish, i becomes İ.
  const { t, bcp47 } = useLocale();
  const { critical, reason } = approval;
  // A call on the computer may ask about a single step as it runs, naming what that really acts on.
  const asked =
    approval.toolName === item.toolName && item.toolName !== toolNames.computerAct ? item : approval;
  // The item's input is read when the request names the same tool and that tool isn't computerAct.
  // In the other cases the request's own input is what gets approved, so that is what must be
  // shown.
  const text = toolInputText(asked.input, asked.toolName);
  // Has to come before any slice. A run of 300 spaces becomes ‹␣ ×300› here; left as it is, it
  // would fill the whole summary line and push the rest of the command out of it.
  const shown = showWithoutGaps(text);
  // The card's line has the script's title, which doesn't tell the app.
  const isStepOfScript =
    item.toolName === toolNames.computerScript && approval.toolName === toolNames.computerAct;
  const isCommand = commandTools.has(approval.toolName);
  // Decides the layout: with details, a summary sentence stands on top and the full text folds
  // away; without them, the text is open from the start. An edit tool shows its patch in either
  // case.
  const hasDetails = isCommand || critical;
  // Reads the raw text, not the shortened one, so markers such as ‹␣ ×300› can't be taken for
  // targets. An empty result leads to the general sentence.
  const targets = hasDetails && approvalTargets(text, critical ? "outermost" : "innermost").text;
  const HeadingIcon = critical ? TrashIcon : ShieldIcon;
  // For an edit tool the patch comes from the item, not from asked. The folded summary shows at
  // most 300 characters with line breaks drawn as ⏎, and the ellipsis appears only if something
  // was cut. The opened text still goes through Preview.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div role="group" aria-label={t("panel.thread.approvalGroupAria")} className={styles.prompt}>
      <p className={joinClasses(styles.heading, critical && styles.danger)}>
        <HeadingIcon size={16} />
        <span>{showHiddenCharacters(headingOf(props))}</span>
      </p>
      {hasDetails && (
        <strong className={styles.summary}>
          {targets ? (
            <Targets text={targets} isDeletion={critical === true} />
          ) : (
            t("panel.thread.approval.commandGeneric")
          )}
        </strong>
      )}
      {isStepOfScript && (
        <strong className={styles.summary}>
          {showHiddenCharacters(describeComputerStep(approval.toolName, approval.input))}
        </strong>
      )}
      {reason && (
        <p className={styles.reason}>
          {showHiddenCharacters(reason.charAt(0).toLocaleUpperCase(bcp47) + reason.slice(1))}
        </p>
      )}
      {editTools.has(item.toolName) ? (
        <PatchView text={toolInputText(item.input)} root={root} />
      ) : hasDetails ? (
        <details className={styles.details}>
          <summary {...approvalSubject}>
            <DisclosureChevron />
            <span>{t("panel.thread.approval.details")}</span>
            <OneLine kind="code" className={styles.start} title={null}>
              {shown.slice(0, summaryCharacters).replaceAll("\n", " ⏎ ") +
                (shown.length > summaryCharacters ? "…" : "")}
            </OneLine>
          </summary>
          <Preview text={shown} />
        </details>
      ) : (
        <Preview text={shown} />
      )}
      <Buttons {...props} />
    </div>
  );
}

/**
 * Stands in for the targets while the sentence is translated, so it must be something that no
 * translation contains.
 */
const marker = "\0";

/** Paths keep their own order of characters inside a text that is written from right to left. */
function Targets({ text, isDeletion }: { readonly text: string; readonly isDeletion: boolean }) {
  const { t } = useLocale();
  // as const keeps the two possible keys as literal types; a plain string wouldn't do for a typed
  // key.
  const key = `panel.thread.approval.${isDeletion ? "willDelete" : "commandTouches"}` as const;
  // Splitting at the marker lets each language place the targets where it needs them: "A {targets}
  // B" gives "A " and " B", and the isolated element goes between them.
  const [before, after] = t(key, { targets: marker }).split(marker);
  return (
    <>
      {before}
      <bdi dir="ltr">{showHiddenCharacters(text)}</bdi>
      {after}
    </>
  );
}

/** What is approved is the whole text, so a long one says that more follows. */
function Preview({ text }: { readonly text: string }) {
  // Both limits get 3,000. A text has hardly more lines than characters, so in practice the
  // character limit decides.
  return (
    <div {...approvalSubject} className={joinClasses("selectable", styles.preview)} dir="ltr">
      <CutText text={text} maxLines={previewCharacters} maxCharacters={previewCharacters}>
        {(shown) => <pre>{shown}</pre>}
      </CutText>
    </div>
  );
}

/**
 * The first match wins, and critical comes first: a deletion is announced as such whichever tool
 * asks for it. The names and details put in here are unescaped; PermissionPrompt makes their
 * hidden characters visible.
 */
function headingOf({ item: { toolName }, approval, descriptor }: ApprovalPromptProps): string {
  if (approval.critical) return translate("panel.thread.approval.criticalDelete");
  if (editTools.has(toolName)) return translate("panel.thread.approval.editFiles");
  if (commandTools.has(toolName)) return translate("panel.thread.approval.runCommand");
  if (isMcpToolName(toolName)) {
    const { serverName: server, toolName: tool } = mcpNames(toolName);
    return translate("panel.thread.approval.mcpTool", { tool, server });
  }
  if (toolName.startsWith("browser_")) {
    // Dropping empty parts avoids a dangling dash. A click at x 10 and y 20 reads "Clicking — (10,
    // 20)".
    const action = [descriptor.active, descriptor.detail].filter(Boolean).join(" — ");
    return translate("panel.thread.approval.browserAction", { action });
  }
  return translate("panel.thread.approval.computerAction");
}

/**
 * The same fallback as in describeToolCall, so heading, button hint and card name the server
 * alike.
 */
const mcpNames = (toolName: string) => parseMcpToolName(toolName) ?? { serverName: "mcp", toolName };

/**
 * The answer strings are what the choice reports, so they must stay in step with the code that
 * handles them. The critical yes gets neither hasKey nor the shortcut hint that the ordinary one
 * has.
 */
function Buttons({ item, approval, choices, canEscalate }: PermissionPromptProps) {
  const { t } = useLocale();
  const { critical } = approval;
  // MCP calls offer to allow the tool or its whole server; other calls offer the switch of
  // approval mode instead, and only if canEscalate is set. The two sets never appear together.
  const isMcp = isMcpToolName(item.toolName);
  return (
    <div className={styles.buttons}>
      {critical ? (
        <ChoiceButton
          choices={choices}
          answer="yes"
          look="danger"
          icon={<TrashIcon size={13} />}
          label={t("panel.thread.confirmDelete")}
          answered={t("panel.thread.deleting")}
          isBusyOnceAnswered
        />
      ) : (
        <ChoiceButton
          choices={choices}
          answer="yes"
          look="primary"
          icon={<CheckIcon size={13} />}
          label={t("panel.thread.allow")}
          answered={t("panel.thread.allowed")}
          isBusyOnceAnswered
          hint={t("panel.thread.allowShortcutTitle")}
          hasKey
        />
      )}
      {isMcp && (
        <>
          <ChoiceButton
            choices={choices}
            answer="mcp-tool"
            label={t("panel.thread.allowMcpToolAlways")}
            isBusyOnceAnswered
            hint={t("panel.thread.allowMcpToolTitle")}
          />
          <ChoiceButton
            choices={choices}
            answer="mcp-server"
            look="quiet"
            label={t("panel.thread.allowMcpServerAlways")}
            isBusyOnceAnswered
            hint={t("panel.thread.allowMcpServerTitle", { server: mcpNames(item.toolName).serverName })}
          />
        </>
      )}
      {!isMcp && canEscalate && (
        <ChoiceButton
          choices={choices}
          answer="always"
          label={t("panel.thread.switchSmartApproval")}
          answered={t("panel.thread.switchedSmartApproval")}
          hint={t("panel.thread.switchSmartApprovalTitle")}
        />
      )}
      <ChoiceButton
        choices={choices}
        answer="no"
        look="quiet"
        className={joinClasses(styles.refuse, !critical && styles.danger)}
        icon={<CloseIcon size={13} />}
        label={t(critical ? "panel.thread.keepFiles" : "panel.thread.deny")}
        answered={t(critical ? "panel.thread.notDeleted" : "panel.thread.deniedTag")}
      />
    </div>
  );
}
