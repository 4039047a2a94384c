/*
 * Turns files, returned attachments and screen captures into items of the draft under draftKey.
 * The items live in the draft store and not in this hook, which holds only the notice and whether
 * the screen permission is needed. Files are first read into facts, then addFile applies the
 * limits and collects messages, and changeDraft writes the result. As reading and capturing take
 * time, the draft is read again right before each write.
 */
import { type RefObject, useState } from "react";
import { compileIgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ReturnedAttachments } from "../../../shared/threads/requests.ts";
import { usePolicy } from "../../base/state/policy.ts";
import { usePreferences } from "../../base/state/preferences.ts";
import {
  type AddedFiles,
  type AttachmentLimits,
  addFile,
  countImages,
  type FileFacts,
  isSentAsPicture,
  maxImagesPerMessage,
  newId,
} from "./attachments.ts";
import { changeDraft, readDraft } from "./drafts.ts";

export interface AttachmentPlace {
  readonly draftKey: string;
  readonly root: string | undefined;
  readonly disabled: boolean;
  readonly field: RefObject<HTMLTextAreaElement | null>;
}

/** Adds files and pictures of the screen to a draft. */
export function useAttachments({ draftKey, root, disabled, field }: AttachmentPlace) {
  const { maxAttachments, maxImageMB, orvaneIgnorePatterns } = usePreferences();
  const { added: organisation } = usePolicy();
  const [notice, setNotice] = useState("");
  const [needsScreenPermission, setNeedsScreenPermission] = useState(false);

  // Built anew for each action, so that it follows the current preferences and policy. The
  // person's ignore patterns and the organisation's are joined, with the organisation's last. A
  // maxImageMB of 5 becomes 5,242,880 bytes.
  const limitsNow = (): AttachmentLimits => ({
    maxItems: maxAttachments,
    maxImageBytes: maxImageMB * 1024 ** 2,
    ignoreRules: compileIgnorePatterns([...orvaneIgnorePatterns, ...organisation.orvaneIgnorePatterns]),
    root: root ?? "",
  });
  const start = (): AddedFiles => ({ items: readDraft(draftKey).items, messages: [], isFull: false });

  const addFiles = async (files: readonly File[]) => {
    if (files.length === 0 || disabled) return;
    const limits = limitsNow();
    const facts: FileFacts[] = [];
    // A trial sum that is never stored. It tells when the draft is full, so that the remaining
    // files aren't read, and whether one more picture would fit, so that no picture is loaded in
    // vain.
    let expected = start();
    for (const file of files) {
      if (expected.isFull) break;
      // One file after the other, because the room left for a picture depends on the files before
      // it.
      const fact = await readFacts(file, limits, countImages(expected.items) < maxImagesPerMessage);
      facts.push(fact);
      expected = addFile(expected, fact, limits);
    }
    // Other files may have been added while these were read, and the limits hold for all together.
    const added = facts.reduce((sum, fact) => addFile(sum, fact, limits), start());
    changeDraft(draftKey, { items: added.items });
    // Several files can fail for the same reason; the Set shows each message once. Without
    // messages the notice becomes empty, which clears an older one.
    setNotice([...new Set(added.messages)].join(" "));
  };

  /** For a message that returns to the composer. */
  const attachAgain = ({ files, missing }: ReturnedAttachments) => {
    const limits = limitsNow();
    const { items, messages } = files.reduce((sum, file) => addFile(sum, file, limits), start());
    changeDraft(draftKey, { items });
    // Attachments that no longer exist can't be added, so the person is told how many were lost.
    const gone = missing > 0 ? [translate("panel.composer.attachmentsGone", { count: missing })] : [];
    setNotice([...new Set([...messages, ...gone])].join(" "));
  };

  const captureRegion = async () => {
    if (disabled) return;
    const { items } = readDraft(draftKey);
    // Checked before the capture, so that nobody selects a region for a picture that has no room.
    if (items.length >= maxAttachments || countImages(items) >= maxImagesPerMessage) {
      const limits = { maxImages: maxImagesPerMessage, maxItems: maxAttachments };
      return setNotice(translate("panel.composer.maxImagesError", limits));
    }
    setNotice("");
    const answer = await window.orvane.captureScreenRegion();
    if (!answer.ok) return setNotice(answer.error);
    if ("permissionNeeded" in answer) return setNeedsScreenPermission(true);
    // An answer without a picture changes neither the draft nor the permission banner.
    if (!("dataUrl" in answer) || !answer.dataUrl) return;
    const { dataUrl, name, bytes } = answer;
    setNeedsScreenPermission(false);
    // Base64 writes three bytes as four characters, so without a byte count the size is estimated:
    // 4,000 characters count as 3,000 bytes. The head of the data URL is counted too, which makes
    // this slightly high.
    const picture = {
      id: newId(),
      kind: "image" as const,
      name: name || translate("panel.composer.defaultCaptureName"),
      bytes: bytes || Math.round((dataUrl.length * 3) / 4),
      dataUrl,
    };
    changeDraft(draftKey, { items: [...readDraft(draftKey).items, picture] });
    field.current?.focus();
  };

  return {
    addFiles,
    attachAgain,
    captureRegion,
    notice,
    clearNotice: () => setNotice(""),
    needsScreenPermission,
    closeScreenPermission: () => setNeedsScreenPermission(false),
    remove(id: string) {
      changeDraft(draftKey, { items: readDraft(draftKey).items.filter((item) => item.id !== id) });
      field.current?.focus();
    },
  };
}

/**
 * Leaves dataUrl out when there is no room, when the file isn't sent as a picture or when reading
 * fails; addFile then decides from the other facts.
 */
async function readFacts(
  file: File,
  limits: AttachmentLimits,
  hasRoomForPicture: boolean,
): Promise<FileFacts> {
  const { name, type, size: bytes } = file;
  const [path, isFolder] = await Promise.all([window.orvane.pathForFile(file), holdsNoFile(file)]);
  const facts = { name, type, bytes, path, isFolder };
  if (!hasRoomForPicture || !isSentAsPicture(facts, limits)) return facts;
  const dataUrl = await readAsDataUrl(file);
  return dataUrl === undefined ? facts : { ...facts, dataUrl };
}

/** A folder is dropped like a file, and shows what it is only when it is read. */
const holdsNoFile = (file: File): Promise<boolean> =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => false,
      (error: DOMException) => error.name === "NotFoundError",
    );

/** Undefined for what can't be read, such as a folder with the name of a picture. */
function readAsDataUrl(file: File): Promise<string | undefined> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => resolve(undefined);
    reader.readAsDataURL(file);
  });
}
