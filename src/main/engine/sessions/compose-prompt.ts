import { relative } from "node:path";
import type { AppliedRule } from "../../../shared/threads/thread-items.ts";
import type { AgentSession } from "../agent-session.ts";
import { agentRules, agentRulesOnServer, modePrompts, resultLinkPrompt } from "../agent-texts.ts";
import type { EngineContext } from "../engine-context.ts";
import type { ApplicableRules } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Message } from "../runs/add-message.ts";

const mentionedFileMaxChars = 100_000;
const mentionedFilesMaxChars = 300_000;

export interface Prompt {
  readonly text: string;
  readonly rules: readonly AppliedRule[];
  /** Call once the agent has the prompt, to mark its standing texts and rules as sent. */
  recordDelivery(): void;
}

/** Builds the prompt for a message: the person's words plus their context. */
export async function composePrompt(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
  message: Message,
): Promise<Prompt> {
  const [files, rules, introduction] = await Promise.all([
    mentionedFiles(context, thread, message.files ?? []),
    applicableRules(context, thread, session, message),
    session.isIntroduced ? [] : introduce(context, thread),
  ]);
  const modePrompt = modePrompts[thread.mode];
  const person = modePrompt ? `${modePrompt}\n\n${message.prompt}` : message.prompt;
  return {
    text: [
      `${person}${files}${message.attachments?.text ?? ""}`,
      ...introduction,
      ...(rules.text ? [rules.text] : []),
    ].join("\n\n"),
    rules: rules.rules,
    recordDelivery() {
      session.isIntroduced = true;
      for (const key of rules.keys) session.toldRules.add(key);
    },
  };
}

/**
 * Returns the introduction and the applicable rules for a history that has lost them, and marks them as sent.
 */
export async function repeatStandingTexts(
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): Promise<readonly string[]> {
  session.toldRules.clear();
  const prompt = thread.find("user", thread.run?.itemId)?.text ?? "";
  const rules = await applicableRules(context, thread, session, { prompt });
  session.isIntroduced = true;
  for (const key of rules?.keys ?? []) session.toldRules.add(key);
  return [...(await introduce(context, thread)), ...(rules?.text ? [rules.text] : [])];
}

async function mentionedFiles(
  { settings, project }: EngineContext,
  thread: LiveThread,
  paths: readonly string[],
): Promise<string> {
  let left = mentionedFilesMaxChars;
  const blocks: string[] = [];
  for (const path of paths.slice(0, settings.prefs().maxMentionedFiles)) {
    const content = left > 0 ? await project.readMentionedFile(thread, path) : undefined;
    if (content === undefined) continue;
    const taken = content.slice(0, Math.min(mentionedFileMaxChars, left));
    left -= taken.length;
    const cut = taken.length < content.length ? ["…(kısaltıldı)"] : [];
    blocks.push(`<file path="${path}">`, taken, ...cut, "</file>");
  }
  return blocks.length === 0 ? "" : ["\n", "Kullanıcının eklediği dosyalar:", ...blocks].join("\n");
}

/** What an agent is told once in a session. */
async function introduce(
  { settings, browser, computer }: EngineContext,
  { summary }: LiveThread,
): Promise<readonly string[]> {
  const { resultLinkHint, customInstructions } = settings.prefs();
  const own = customInstructions.trim();
  const organisation = settings.managedPolicy().orgRules.trim();
  // A thread on a server has no tools for this computer, and what it makes can't be opened here.
  const isHere = summary.remote === undefined;
  return [
    isHere ? agentRules : agentRulesOnServer,
    ...(isHere && resultLinkHint ? [resultLinkPrompt] : []),
    ...browser.introduction(),
    ...(isHere ? await computer.introduction() : []),
    ...(own ? [`${ownInstructionsHead}\n${own}`] : []),
    ...(organisation ? [`${organisationRulesHead}\n${organisation}`] : []),
  ];
}

const ownInstructionsHead = "[Tavrino] Kullanıcının genel talimatları (her görev için geçerli):";
/** The organisation's rules hold in every mode. Where the person's differ, the more careful one holds. */
const organisationRulesHead =
  "[Tavrino] Kuruluşun kuralları (yönetici belirledi; her görevde ve her modda geçerli, tam erişimde de; kullanıcının kurallarıyla çelişirse daha dikkatli olanı uygula):";

async function applicableRules(
  { instructions }: EngineContext,
  thread: LiveThread,
  session: AgentSession,
  message: Message,
): Promise<ApplicableRules> {
  return instructions.rulesFor(thread, session, {
    message: message.prompt,
    touchedFiles: touchedFiles(thread, message),
  });
}

/** The files that the thread is about, as far as they lie in its folder. */
function touchedFiles(
  { state, summary }: LiveThread,
  { files = [], paths = [] }: Message,
): readonly string[] {
  const attached = paths
    .map((path) => relative(summary.cwd, path).replaceAll("\\", "/"))
    .filter((path) => path !== "" && !path.startsWith(".."));
  const earlier = state.items.flatMap((item) =>
    item.kind === "user" ? [...(item.files ?? []), ...(item.run?.files ?? []).map(({ path }) => path)] : [],
  );
  return [...new Set([...files, ...attached, ...earlier])];
}
