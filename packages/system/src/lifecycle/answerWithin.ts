/** Nothing when the answer comes too late; a failure in time is passed on. The wait keeps no process alive. */
export async function answerWithin<Answer>(answer: Answer | Promise<Answer>, ms: number): Promise<Answer | undefined> {
  let limit: NodeJS.Timeout | undefined;
  const late = new Promise<undefined>((settle) => (limit = setTimeout(settle, ms, undefined).unref()));
  return Promise.race([answer, late]).finally(() => clearTimeout(limit));
}
