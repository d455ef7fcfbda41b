/** What an answer must look like, as schemas say it; throws for all others. */
export interface AnswerForm<Answer> {
  parse(value: unknown): Answer;
}
