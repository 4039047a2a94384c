/** For a call with several queries, puts each result below its query. */
export function joinAnswers(questions: readonly string[], answers: readonly string[]): string {
  if (answers.length === 1) return answers[0] ?? "";
  return answers.map((answer, index) => `=== ${questions[index]} ===\n${answer}`).join("\n\n");
}
