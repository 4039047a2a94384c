/*
 * Follows the "@" before the caret, offers matching rules and files, and writes the chosen one
 * into the field. The composer calls detect with its field, shows options, and gives key presses
 * to takeKey before it acts on them itself. The lists come from useProjectLists and may be
 * undefined while they load. Without a root no mention opens.
 */
import { type KeyboardEvent, type RefObject, useDeferredValue, useMemo, useState } from "react";
import { detectMention, mentionedFiles, mentionOptions, type OpenMention } from "./mentions.ts";
import { typeInto } from "./type-into.ts";
import { useProjectLists } from "./use-project-lists.ts";

/**
 * One shared array, so that an empty result keeps its identity between renders.
 */
const nothing: readonly never[] = [];

/** What "@" does in a composer's field. */
export function useMentions(
  field: RefObject<HTMLTextAreaElement | null>,
  root: string | undefined,
  text: string,
) {
  const [mention, setMention] = useState<OpenMention>();
  const [active, setActive] = useState(0);
  const { lists, load } = useProjectLists(root, text.includes("@"));

  // Deferred, so that the typed letter shows first: a project may have 50,000 files to search.
  const query = useDeferredValue(mention?.query);
  const options = useMemo(
    () => (lists && query !== undefined ? mentionOptions(query, lists.rules, lists.files) : nothing),
    [lists, query],
  );

  const close = () => setMention(undefined);

  const detect = ({ value, selectionEnd }: HTMLTextAreaElement) => {
    const next = root === undefined ? undefined : detectMention(value, selectionEnd);
    // Asks only when a mention opens, not for each letter typed in it.
    if (next && !mention) void load();
    setMention(next);
    setActive(0);
  };

  const pick = (value: string) => {
    if (!field.current || !mention) return;
    // Replaces everything from the start of the mention to the end of the selection. The blank
    // after the value separates it from what is typed next.
    typeInto(field.current, mention.start, field.current.selectionEnd, `@${value} `);
    close();
  };

  // With no options, active is -1, so no entry is marked.
  return {
    isOpen: mention !== undefined,
    isLoading: lists === undefined,
    options,
    active: Math.min(active, options.length - 1),
    setActive,
    canMention: root !== undefined,
    detect,
    pick,
    close,

    /** Types an "@" for the person. */
    start() {
      const element = field.current;
      if (!element) return;
      const { selectionStart, selectionEnd, value } = element;
      // An "@" right after a word gets a blank first: with the caret behind "see" it types " @",
      // but at the start of the field or after white space just "@".
      const needsBlank = selectionStart > 0 && !/\s/.test(value[selectionStart - 1] ?? "");
      typeInto(element, selectionStart, selectionEnd, needsBlank ? " @" : "@");
    },

    /** Returns whether the key was for the list. */
    takeKey(event: KeyboardEvent): boolean {
      // The list may still show what fitted the letter before.
      const current =
        mention && lists && mention.query !== query
          ? mentionOptions(mention.query, lists.rules, lists.files)
          : options;
      // With nothing to choose from, Enter, Tab and the arrows keep their usual meaning in the
      // field.
      if (!mention || current.length === 0) return false;
      // The list may have become shorter since active was set: index 7 in a list of 3 picks the
      // last, index 2.
      const option = current[Math.min(active, current.length - 1)];
      if (event.key === "ArrowDown") setActive(Math.min(active + 1, current.length - 1));
      else if (event.key === "ArrowUp") setActive(Math.max(active - 1, 0));
      else if (event.key === "Escape") close();
      else if ((event.key === "Enter" || event.key === "Tab") && option) pick(option.value);
      else return false;
      event.preventDefault();
      event.stopPropagation();
      return true;
    },

    mentionedIn: (message: string): readonly string[] =>
      lists ? mentionedFiles(message, lists.known) : nothing,
  };
}

export type Mentions = ReturnType<typeof useMentions>;
