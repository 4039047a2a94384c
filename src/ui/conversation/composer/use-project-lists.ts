import { useEffect, useRef, useState } from "react";
import { type KnownFiles, knownFiles, type MentionableRule } from "./mentions.ts";

export interface ProjectLists {
  readonly root: string;
  readonly files: readonly string[];
  readonly known: KnownFiles;
  readonly rules: readonly MentionableRule[];
}

/** Agents make files all the time: a list that is older than this is read again when the next "@" is typed. */
const freshMs = 15_000;

/** The files and rules that a message can mention. They are read when the first "@" is in the text. */
export function useProjectLists(root: string | undefined, hasMention: boolean) {
  const [lists, setLists] = useState<ProjectLists>();
  const request = useRef({ root: "", at: 0 });

  const load = async () => {
    const { root: lastRoot, at } = request.current;
    if (!root || (lastRoot === root && Date.now() - at < freshMs)) return;
    request.current = { root, at: Date.now() };
    const [files, rules] = await Promise.all([listFiles(root), listRules(root)]);
    if (request.current.root === root) setLists({ root, files, known: knownFiles(files), rules });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new "@" and folder asks once
  useEffect(() => {
    if (hasMention) void load();
  }, [root, hasMention]);

  return { lists: lists?.root === root ? lists : undefined, load };
}

/** Without a list there is nothing to offer; the message can be written all the same. */
async function listFiles(root: string): Promise<readonly string[]> {
  const answer = await window.orvane.listFiles(root);
  return answer.ok ? answer.files : [];
}

async function listRules(root: string): Promise<readonly MentionableRule[]> {
  const { rules } = await window.orvane.rulesList(root);
  return rules.filter(({ enabled, scope }) => enabled && scope !== "legacy_project");
}
