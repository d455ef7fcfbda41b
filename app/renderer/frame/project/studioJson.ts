import { Refusal } from '@vantora/studio-contracts/refusal.ts';

const statusWords: Partial<Record<number, string>> = { 502: ', bad gateway', 503: ', unavailable', 504: ', timed out' };

/**
 * What the studio server has answered, or its own sentence for why it has not. `unmet` begins the sentence where it has none.
 * A page in a browser tab may reach it through a tunnel, which answers in its place with a page of its own.
 */
export async function studioJson<Answer>(answer: Response, unmet: string): Promise<Answer> {
  const { ok, status } = answer;
  const text = (await answer.text()).trim();
  let read: unknown;
  try {
    read = JSON.parse(text);
  } catch (cause) {
    const sent = text.startsWith('<') ? 'a web page, not JSON' : `"${text.replaceAll(/\s+/g, ' ').slice(0, 200)}"`;
    const said = text === '' ? 'nothing' : sent;
    throw new Refusal(`${unmet} (HTTP ${status}${statusWords[status] ?? ''}): the server answered ${said}.`, { cause });
  }
  if (ok) return read as Answer;
  const { error } = (read ?? {}) as { error?: unknown };
  throw new Refusal(typeof error === 'string' && error ? error : `${unmet} (HTTP ${status}).`);
}
