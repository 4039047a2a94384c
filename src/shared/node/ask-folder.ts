import { spawn } from "node:child_process";
import { once } from "node:events";
import { stat, statfs } from "node:fs/promises";
import { setImmediate, setTimeout as wait } from "node:timers/promises";
import { Emitter } from "../emitter.ts";
import { translate } from "../texts/translate.ts";

/** "silent": its drive doesn't answer, as when the server of a network drive is gone. */
export type FolderState = "folder" | "none" | "silent";

interface Question {
  readonly askedAt: number;
  readonly isFolder: Promise<boolean>;
  /** Somebody was told that the folder is silent. */
  isOverdue: boolean;
}

/** A disk that has to spin up first takes this long. */
const defaultPatienceMs = 10_000;

/** A call to a silent drive never returns, and holds one of the few threads that Node has for all files. */
const maxThreads = 4;
const threadPatienceMs = 250;

const questions = new Map<string, Question>();
const threads = new Map<Promise<unknown>, number>();
const returned = new Emitter();

/** Called when a folder that was reported as silent answers after all. */
export const onFolderReturned = returned.subscribe;

/**
 * Ask this before anything else looks into a folder that may be on a network drive, and before a program is
 * started there: Node's event loop stands still until the new process has entered its folder.
 */
export async function askFolder(path: string, patienceMs = defaultPatienceMs): Promise<FolderState> {
  const calledAt = performance.now();
  for (;;) {
    const question = questions.get(path) ?? ask(path);
    if (!(await isAnswered(question, patienceMs))) return "silent";
    // An older answer may be out of date: the folder may have been made since.
    if (question.askedAt >= calledAt) return (await question.isFolder) ? "folder" : "none";
  }
}

function ask(path: string): Question {
  const question: Question = { askedAt: performance.now(), isFolder: isFolder(path), isOverdue: false };
  questions.set(path, question);
  void question.isFolder.then(() => {
    questions.delete(path);
    if (question.isOverdue) returned.emit();
  });
  return question;
}

/** Throws a message for the person if the folder's drive doesn't answer. The folder may be missing. */
export async function requireAnswer(path: string): Promise<void> {
  if ((await askFolder(path)) === "silent") {
    throw new Error(translate("core.main.errors.folderNotResponding", { path }));
  }
}

function isAnswered(question: Question, patienceMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const giveUp = async () => {
      // The time may have passed while the event loop was busy, so first read what arrived meanwhile.
      await setImmediate();
      question.isOverdue = true;
      resolve(false);
    };
    const timer = setTimeout(giveUp, question.askedAt + patienceMs - performance.now());
    void question.isFolder.then(() => {
      clearTimeout(timer);
      resolve(true);
    });
  });
}

async function isFolder(path: string): Promise<boolean> {
  while (threads.size >= maxThreads && process.platform !== "win32") {
    const patienceMs = Math.max(...threads.values()) + threadPatienceMs - performance.now();
    if (patienceMs <= 0) return isFolderByProgram(path);
    await Promise.race([...threads.keys(), wait(patienceMs)]);
  }
  const answer = stat(path).then(
    async (status) => {
      // The system answers from memory for up to a minute after a network drive has gone. This asks the drive itself.
      await statfs(path).catch(() => {});
      return status.isDirectory();
    },
    () => false,
  );
  threads.set(answer, performance.now());
  void answer.then(() => threads.delete(answer));
  return answer;
}

/** Holds up a process instead of a thread. */
async function isFolderByProgram(path: string): Promise<boolean> {
  const child = spawn("/bin/sh", ["-c", '[ -d "$1" ] || exit; stat -f "$1"; true', "sh", path], {
    cwd: "/",
    stdio: "ignore",
  });
  child.unref();
  return once(child, "exit").then(
    ([code]) => code === 0,
    () => false,
  );
}
