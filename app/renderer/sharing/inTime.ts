/** What does not come in time fails with the sentence; what comes later is dropped. */
export function inTime<Answer>(work: Promise<Answer>, limitMs: number, sentence: string): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout>;
  const late = new Promise<never>((_settle, fail) => {
    timer = setTimeout(() => fail(new Error(sentence)), limitMs);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}
