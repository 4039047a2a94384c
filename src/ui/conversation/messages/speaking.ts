import { useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";
import { bcp47Tag } from "../../../shared/texts/translate.ts";
import { stripMarkdown } from "./plain-speech.ts";

/** A window reads one message at a time. */
let speakingId: string | undefined;
const changes = new Emitter();

export const canSpeak = (): boolean => "speechSynthesis" in window;

export const useIsSpeaking = (id: string): boolean =>
  useSyncExternalStore(changes.subscribe, () => speakingId === id);

/** Reads the message, or stops when it is the one being read. */
export function toggleSpeaking(id: string, text: string, onFailure: () => void): void {
  const wasSpeaking = speakingId === id;
  speechSynthesis.cancel();
  if (wasSpeaking) {
    setSpeaking(undefined);
    return;
  }
  const utterance = new SpeechSynthesisUtterance(stripMarkdown(text));
  utterance.lang = bcp47Tag();
  // An earlier message's end event may arrive after the next one has begun.
  const end = () => speakingId === id && setSpeaking(undefined);
  utterance.onend = end;
  utterance.onerror = ({ error }) => {
    end();
    if (error !== "interrupted" && error !== "canceled") onFailure();
  };
  setSpeaking(id);
  speechSynthesis.speak(utterance);
}

function setSpeaking(id: string | undefined): void {
  speakingId = id;
  changes.emit();
}
