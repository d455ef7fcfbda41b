import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import type { CreationRow, MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { followJob, readJob, readJobFile } from './followJob.ts';
import { madeFile } from './madeFile.ts';
import type { Data } from './postJson.ts';
import { declinedPrompt } from './refusalWords.ts';
import { relocateFiles } from './relocateFiles.ts';
import { saveResult } from './saveResult.ts';
import { submitByKey } from './submitByKey.ts';

/** How a route of the service makes something. */
export interface MakingRoute {
  route: string;
  /** Where the answer to the order waits for the work. */
  timeoutMs: number;
  /** Of its files' names, where the address does not tell. */
  ending: string;
  endings: readonly string[];
  /** Where the finished files lie. */
  links: (job: Data) => unknown[];
}

export interface Order {
  /** The same at every try: it is paid once. */
  key: string;
  from: MakingRoute;
  /** Of its files, without their ending. */
  name: (id: string, index: number) => string;
  /** Without it nothing is ordered: only what was ordered before is gone after. */
  body: (() => Promise<object>) | undefined;
  /** Nobody else can pay for it. */
  by?: PaidBy;
  /** Its files are no files of the project: whoever asks again gets them from the service once more, for nothing. */
  fetchedAnew?: true;
  /** What is said when the pauses are over and it is still at work. */
  late?: string;
  /** Hears of the files before the order counts as done. */
  made?: (files: MadeFile[], job: Data & { id: string }) => Promise<unknown>;
}

export type Brought =
  | { state: 'done'; files: MadeFile[] }
  | (Pick<CreationRow, 'message'> &
      Partial<Pick<CreationRow, 'need'>> & {
        state: 'waiting' | 'failed';
        cause?: string;
        /** An earlier try may still arrive, and be paid. */
        sentBefore?: true;
        /** The service had taken the order, as this one. */
        job?: string;
      });

export interface OrderParts {
  serviceAddress: () => Promise<string | undefined>;
  importFile: (file: string, name: string) => Promise<string>;
  signal: AbortSignal;
  pausesMs?: readonly number[] | undefined;
}

const words = {
  failed: 'Zentrik could not make this. Try again, or change the words.',
  noFiles: 'Zentrik returned no files. Check your API usage before generating again.',
  gone: 'Zentrik no longer has this. Make it again.',
  thrownAway: 'Its file is not in the project any more.',
  elsewhere:
    'This was paid from a different account or API key. Restore its original account and key, then reopen the project to check it again.',
  late: 'Zentrik is still at work on this. Ask for the same again later to go on with it; it is not paid twice.',
};

/** Brings what is ordered into the project, from wherever an earlier try has got to. `between`: the pauses of waiting. */
export async function bringOrder(
  project: Folder,
  { body, by, fetchedAnew, from, key, late = words.late, made, name }: Order,
  paying: Payer,
  { importFile, pausesMs, serviceAddress, signal, between }: OrderParts & { between: Iterator<number, undefined> },
): Promise<Brought> {
  const { ending, endings, links, route, timeoutMs } = from;
  for (;;) {
    const order = await submitByKey(project, key, {
      ...{ payer: paying, route, signal, timeoutMs, pausesMs },
      ...(body && { body }),
      ...(by && { by }),
    });
    if ('answer' in order) {
      if (order.cause === 'elsewhere') return { state: 'waiting', message: words.elsewhere };
      const pause = order.unsure ? between.next().value : undefined;
      if (pause === undefined) {
        const { answer, cause, need = null, sentBefore } = order;
        const facts = { ...(cause !== undefined && { cause }), ...(sentBefore && { sentBefore }) };
        return { state: 'failed', message: answer, need, ...facts };
      }
      await wait(pause, undefined, { signal });
      continue;
    }
    if ('saved' in order) {
      const [now] = await relocateFiles(project, [{ files: order.saved.map((file) => madeFile.parse(file)) }]);
      const files = now!.files.filter(({ missing }) => !missing);
      if (files.length) return { state: 'done', files };
      if (!body) return { state: 'failed', message: words.thrownAway };
      // The person has thrown it away, and it is wanted again.
      await order.record.clear();
      continue;
    }

    const job = { route, id: order.id, by: order.by };
    const answer = await followJob(paying, job, { pausesMs: { [Symbol.iterator]: () => between }, signal });
    if (answer === 'working' || answer === 'silent') return { state: 'waiting', message: late };
    if (answer === 'elsewhere') return { state: 'waiting', message: words.elsewhere };
    if (answer === 'gone') {
      await order.record.clear();
      return { state: 'failed', message: words.gone, job: order.id };
    }
    const { data } = answer;
    if (data.status !== 'completed') {
      // An agent that asks for the same again wants another try, not this answer.
      await order.record.clear();
      const isDeclined = data.failure_code === 'content_policy_violation';
      return { state: 'failed', message: isDeclined ? declinedPrompt : words.failed, job: order.id };
    }
    const count = links(data).length;
    if (!count) return { state: 'failed', message: words.noFiles, job: order.id };

    const { duration, duration_seconds: seconds = duration } = data;
    const files: MadeFile[] = [];
    for (let index = 0; index < count; index++) {
      const file = await saveResult(
        {
          name: name(order.id, index),
          ...{ ending, endings },
          askService: (from) => readJobFile(paying, job, index, { from, signal }),
          async link() {
            const now = await readJob(paying, job, signal);
            return typeof now === 'object' ? links(now.data)[index] : undefined;
          },
        },
        { serviceAddress, signal, pausesMs, importFile },
      );
      files.push({ ...file, job: order.id, ...(typeof seconds === 'number' && { seconds }) });
    }
    await made?.(files, { ...data, id: order.id }).catch((failure: unknown) => noteError(failure, 'madeFile'));
    if (!fetchedAnew) await order.record.keepSaved(files.map((file) => ({ ...file })));
    return { state: 'done', files };
  }
}
