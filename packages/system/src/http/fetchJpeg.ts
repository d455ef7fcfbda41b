import { readBody, request } from './request.ts';

const limitMs = 10_000;

/** A small picture of a service, as an address that holds all of it. What is none, or larger, is refused. */
export async function fetchJpeg(url: string, largestBytes: number, ask = request): Promise<string> {
  const answer = await ask(url, { redirect: 'error', timeoutMs: limitMs });
  if (!answer.ok) {
    await answer.body?.cancel();
    throw new Error('The picture is not to be had.');
  }
  const bytes = await readBody(answer, largestBytes);
  if (bytes.toString('hex', 0, 3) !== 'ffd8ff') throw new Error('The picture is no JPEG.');
  return `data:image/jpeg;base64,${bytes.toString('base64')}`;
}
