/** One call may ask for several things: then each answer stands below what was asked. */
export function joinAnswers(questions: readonly string[], answers: readonly string[]): string {
  if (answers.length === 1) return answers[0] ?? "";
  return answers.map((answer, index) => `=== ${questions[index]} ===\n${answer}`).join("\n\n");
}
