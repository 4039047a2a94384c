/**
 * The next question often appears where the last one was answered, and takes the same keys. For a moment it
 * takes no answer, as a second press was still meant for the last one.
 */
const pauseMs = 400;

let lastAnswerAt = Number.NEGATIVE_INFINITY;

export const noteAnswer = (): void => {
  lastAnswerAt = performance.now();
};

export const answerPauseMs = (): number => Math.max(0, lastAnswerAt + pauseMs - performance.now());
