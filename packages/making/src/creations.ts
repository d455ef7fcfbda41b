import type { Payer } from '@vantora/account/paying/payer.ts';
import type {
  CreationKind,
  CreationRequest,
  CreationRow,
  MadeFile,
} from '@vantora/studio-contracts/making/creations.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { keepClipRecipe } from './clipRecipe.ts';
import { creationKinds, creationRequest } from './creationKinds.ts';
import { dropPlace, forgetFailed, keepCreation, madeFile, readCreations, takePlace } from './creationStore.ts';
import { followJob, readJob, readJobFile } from './followJob.ts';
import type { Data } from './postJson.ts';
import { declinedPrompt } from './refusalWords.ts';
import { relocateFiles } from './relocateFiles.ts';
import { saveResult } from './saveResult.ts';
import { submitByKey } from './submitByKey.ts';

export interface CreationParts {
  /** Nothing while nobody could pay. */
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  importFile: (
    project: Folder,
    file: string,
    name: string,
    how: { signal: AbortSignal; via: CreationRow['via'] },
  ) => Promise<ProjectPath>;
  /** Some project's list is another one now. */
  changed: () => void;
  /** The computer does not fall asleep until the answer is called. */
  keepAwake?: () => () => void;
  /** Ends all that is being followed; the next launch goes on with it. */
  signal: AbortSignal;
  /** The first pause between two looks at a job, and those before a failed exchange is tried again. */
  pollMs?: number;
  pausesMs?: readonly number[];
}

const uuid = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const callMs = 590_000;
const recheckMs = 10_000;
const dayMs = 24 * 60 * 60_000;

const words = {
  failed: 'Zentrik could not make this. Try again, or change the words.',
  noFiles: 'Zentrik returned no files. Check your API usage before generating again.',
  gone: 'Zentrik no longer has this. Make it again.',
  elsewhere:
    'This was paid from a different account or API key. Restore its original account and key, then reopen the project to check it again.',
  day: 'Still rendering after a day. Automatic checks paused; reopen this project to check again.',
  trouble: 'Something went wrong while this was being made. Try again; you won’t be charged twice.',
};

/** Media that the maker's service makes for projects. What is paid for comes into its project, also after a restart. */
export function createCreations(parts: CreationParts) {
  const { changed, importFile, keepAwake, pausesMs, payer, pollMs = 5000, serviceAddress, signal } = parts;
  /** By project and id. */
  const followed = new Map<string, Promise<void>>();

  /** Often while somebody waits for it, then ever more seldom, for a day. */
  function* pauses({ createdAt }: CreationRow): Generator<number, undefined> {
    for (const end = Date.now() + callMs; Date.now() < end;) yield pollMs;
    for (let pause = recheckMs; Date.now() < createdAt + dayMs; pause = Math.min(2 * pause, 10 * recheckMs))
      yield pause;
  }

  async function keep(project: Folder, row: CreationRow, news: Partial<CreationRow>): Promise<void> {
    if (await keepCreation(project, { ...row, ...news })) changed();
  }

  /** What becomes of the row. `isNew`: it may be ordered; else only what was ordered before is gone after. */
  async function bring(
    project: Folder,
    row: CreationRow,
    paying: Payer,
    isNew: boolean,
  ): Promise<Partial<CreationRow>> {
    const { body, ending, endings, links, route, timeoutMs } = creationKinds[row.input.kind] as Kind;
    const how = { payer: paying, route, signal, timeoutMs, pausesMs };
    const between = pauses(row);
    for (;;) {
      const order = await submitByKey(project, row.id, {
        ...how,
        ...(isNew && { body: async () => body(row.input, project) }),
      });
      if ('answer' in order) {
        if (order.cause === 'elsewhere') return { state: 'waiting', message: words.elsewhere };
        const pause = order.unsure ? between.next().value : undefined;
        if (pause === undefined) return { state: 'failed', message: order.answer, need: order.need ?? null };
        await wait(pause, undefined, { signal });
        continue;
      }
      if ('saved' in order) {
        const files = order.saved.map((file) => madeFile.parse(file));
        const [now] = isNew ? await relocateFiles(project, [{ ...row, files }]) : [];
        if (!now?.files.every(({ missing }) => missing)) return { state: 'done', files };
        // The person has thrown it away, and it is wanted again.
        await order.record.clear();
        continue;
      }

      const job = { route, id: order.id, by: order.by };
      const answer = await followJob(paying, job, { pausesMs: between, signal });
      if (answer === 'working' || answer === 'silent') return { state: 'waiting', message: words.day };
      if (answer === 'elsewhere') return { state: 'waiting', message: words.elsewhere };
      if (answer === 'gone') {
        await order.record.clear();
        return { state: 'failed', message: words.gone };
      }
      const { data } = answer;
      if (data.status !== 'completed') {
        // An agent that asks for the same again wants another try, not this answer.
        await order.record.clear();
        return {
          state: 'failed',
          message: data.failure_code === 'content_policy_violation' ? declinedPrompt : words.failed,
        };
      }
      const count = links(data).length;
      if (!count) return { state: 'failed', message: words.noFiles };

      const { duration, duration_seconds: seconds = duration } = data;
      const files: MadeFile[] = [];
      for (let index = 0; index < count; index++)
        files.push(
          await saveResult(
            {
              name: `Zentrik ${row.input.kind} ${order.id.slice(-8)}${row.input.kind === 'image' ? ` ${index + 1}` : ''}`,
              ...{ ending, endings },
              askService: (from) => readJobFile(paying, job, index, { from, signal }),
              async link() {
                const now = await readJob(paying, job, signal);
                return typeof now === 'object' ? links(now.data)[index] : undefined;
              },
            },
            {
              ...{ serviceAddress, signal, pausesMs },
              importFile: (file, name) => importFile(project, file, name, { signal, via: row.via }),
            },
          ),
        );
      const recipe = { request: row.input, video_id: order.id, seed: data.seed };
      if (row.input.kind === 'video')
        await keepClipRecipe(project, files[0]!, recipe).catch((failure: unknown) => noteError(failure, 'clipRecipe'));
      const timed = files.map((file) => ({ ...file, ...(typeof seconds === 'number' && { seconds }) }));
      await order.record.keepSaved(timed);
      return { state: 'done', files: timed };
    }
  }

  /** One at a time for each row. */
  function follow(project: Folder, row: CreationRow, paying: Payer, isNew: boolean): Promise<void> {
    const key = `${project}\n${row.id}`;
    const running = followed.get(key);
    if (running) return running;
    const ending = bring(project, row, paying, isNew)
      .catch((failure: unknown): Partial<CreationRow> | undefined => {
        if (signal.aborted) return undefined;
        if (!isRefusal(failure)) noteError(failure, 'creation');
        return { state: 'failed', message: isRefusal(failure) ? failure.message : words.trouble };
      })
      .then(async (news) => {
        if (news) await keep(project, row, { message: null, need: null, ...news });
      })
      .catch((failure: unknown) => noteError(failure, 'creationRecord'))
      .finally(() => followed.delete(key));
    followed.set(key, ending);
    return ending;
  }

  return {
    kinds: (): CreationKind[] => (payer() ? (Object.keys(creationKinds) as CreationKind[]) : []),

    /** Newest last. What an earlier launch has left under way is gone after from here on. */
    async list(project: Folder): Promise<CreationRow[]> {
      const rows = await readCreations(project);
      const paying = payer();
      for (const row of paying ? rows : [])
        if (row.state === 'running' || row.state === 'waiting') void follow(project, row, paying!, false);
      return relocateFiles(project, rows);
    },

    /** Settles when it is there or will not come, and for what takes long after ten minutes. */
    async generate(
      project: Folder,
      asked: unknown,
      { id, place, via }: Pick<CreationRow, 'id' | 'place' | 'via'>,
    ): Promise<void> {
      if (!uuid.test(id)) throw new Error('A creation request id must be a UUID.');
      const { data: input, error } = creationRequest.safeParse(asked);
      if (!input) throw new Refusal(error.issues[0]?.message ?? 'That cannot be made.');
      const paying = payer();
      if (!paying) throw new Refusal('Making media needs a Zentrik account. Sign in, then try again.');
      const known = (await readCreations(project)).find((row) => row.id === id);
      const row: CreationRow = {
        ...{ createdAt: Date.now(), ...known, id, via, input, state: 'running', ...nothingYet },
        ...(place && { place: dropPlace.parse(place) }),
      };
      await keep(project, row, {});
      const rest = keepAwake?.();
      await answerWithin(follow(project, row, paying, true), callMs).finally(rest);
    },

    /** How it is once nobody is at work on it. */
    async settled(project: Folder, id: string): Promise<CreationRow | undefined> {
      await followed.get(`${project}\n${id}`);
      return (await readCreations(project)).find((row) => row.id === id);
    },

    async takePlace(project: Folder, id: string): Promise<boolean> {
      const isMine = await takePlace(project, id);
      if (isMine) changed();
      return isMine;
    },

    async dismiss(project: Folder, ids: readonly string[]): Promise<void> {
      await forgetFailed(project, ids);
      changed();
    },
  };
}

export type Creations = ReturnType<typeof createCreations>;

const nothingYet = { files: [], message: null, need: null };

/** Of a row whose kind is only known while it runs. */
interface Kind {
  route: string;
  timeoutMs: number;
  ending: string;
  endings: readonly string[];
  body: (request: CreationRequest, project: Folder) => Promise<object>;
  links: (job: Data) => unknown[];
}
