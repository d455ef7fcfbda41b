interface LimitedCall {
  /** After this time the agent gives its call up. */
  callMs: number;
  /** Gives the agent a note, now or with its next turn. */
  announce: (note: string) => void;
}

interface LateWords<Result, Answer> {
  onTheWay: () => Answer;
  notice: (end: { value: Result } | { error: unknown }) => string | undefined;
  signal?: AbortSignal;
}

/** The answer has to travel too. */
const shareOfCall = 0.9;

/** The result of a slow step where it comes in time; else the agent goes on, and hears of it later. */
export async function answerWithinLimit<Result, Answer>(
  { announce, callMs }: LimitedCall,
  pending: Promise<Result>,
  { notice, onTheWay, signal }: LateWords<Result, Answer>,
): Promise<Result | Answer> {
  let giveUp = () => {};
  const late = new Promise<undefined>((settle) => (giveUp = () => settle(undefined)));
  const limit = setTimeout(giveUp, signal?.aborted ? 0 : callMs * shareOfCall);
  signal?.addEventListener('abort', giveUp);
  const first = await Promise.race([pending.then((value) => ({ value })), late]).finally(() => {
    clearTimeout(limit);
    signal?.removeEventListener('abort', giveUp);
  });
  if (first) return first.value;
  void pending
    .then(
      (value) => notice({ value }),
      (error: unknown) => notice({ error }),
    )
    .then((note) => note && announce(note));
  return onTheWay();
}

interface StepResult {
  items?: unknown[];
  path?: string;
  duration?: number;
  seconds?: number;
  checks?: unknown;
  status?: string;
  answer?: string;
}

/** What became of a step of the app, in one line for the agent. */
export function stepResultWords(what: string, result: StepResult): string {
  const { answer, checks, duration, items, path, seconds, status } = result;
  if (items?.length) return `Desktop: ${what} is ready. ${JSON.stringify({ items })}`;
  if (path) return `Desktop: ${what} is ready. ${JSON.stringify({ path, duration: duration ?? seconds, checks })}`;
  if (status === 'processing' || status === 'rendering') {
    return `Desktop: ${what} is still rendering. ${answer ?? ''}`.trim();
  }
  return `Desktop: ${what} wasn't made. ${answer ?? "It didn't finish."}`;
}
