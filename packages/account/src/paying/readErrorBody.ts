import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import type { Response } from 'undici';
import { z } from 'zod';

const mostBytes = 64 * 1024;
const limitMs = 500;

const word = z.string().optional().catch(undefined);
const refusal = z.object({ error: z.looseObject({ code: word, message: word, param: word }) });

/** What a refusal of the service says of itself; the answer can still be read. Nothing when it is long, or long in coming. */
export async function readErrorBody(response: Response): Promise<z.infer<typeof refusal>['error'] | undefined> {
  const reader = response.clone().body?.getReader();
  if (!reader) return undefined;
  const read = async () => {
    const chunks: Uint8Array[] = [];
    for (let size = 0; ;) {
      const { done, value } = await reader.read();
      if (done) return refusal.parse(JSON.parse(Buffer.concat(chunks).toString())).error;
      size += (value as Uint8Array).length;
      if (size > mostBytes) return undefined;
      chunks.push(value as Uint8Array);
    }
  };
  try {
    return await answerWithin(read(), limitMs);
  } catch {
    return undefined;
  } finally {
    reader.cancel().catch(() => undefined); // settles only once the answer itself is read
  }
}
