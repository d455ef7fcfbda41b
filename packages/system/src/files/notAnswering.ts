import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** A drive or a service did not answer in time. Pages know it by its name. */
export class NotAnswering extends Refusal {
  override name = 'NotAnswering';
}

/**
 * Reads from a place that may be an unplugged or sleeping drive, where the system itself can wait for minutes.
 * `place` is the person's word for it: "export folder".
 */
export async function answerFrom<Result>(place: string, read: () => Promise<Result>, limitMs = 5000): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(
      fail,
      limitMs,
      new NotAnswering(`The ${place} does not answer. Check that its drive is connected, then try again.`),
    );
  });
  try {
    return await Promise.race([read(), late]);
  } finally {
    clearTimeout(timer);
  }
}
