import type { PaidWish } from '@vantora/account/paying/consent.ts';
import type { Payer } from '@vantora/account/paying/payer.ts';
import type {
  CreationKind,
  CreationRequest,
  CreationRow,
  MadeFile,
  MakingTarget,
  VideoRequest,
} from '@vantora/studio-contracts/making/creations.ts';
import { avatarRefusal } from '@vantora/studio-contracts/making/avatarWish.ts';
import { wishPrice } from '@vantora/studio-contracts/making/prices.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ChooseLook } from './avatars/avatarBody.ts';
import { keepClipRecipe, noteOrder } from './clipRecipe.ts';
import { largerCredits } from './clips/finishLarger.ts';
import { isSeveral, makeOfSeveral } from './clips/makeOfSeveral.ts';
import { checkGuides } from './references/checkGuides.ts';
import { creationKinds, creationRequest } from './creationKinds.ts';
import { forgetFailed, keepCreation, makingTarget, readCreations, takePlace } from './creationStore.ts';
import { type Brought, bringOrder } from './orders.ts';
import type { Data } from './postJson.ts';
import { relocateFiles } from './relocateFiles.ts';
import { reperformCredits } from './reperform/credits.ts';
import type { Performers } from './reperform/performers.ts';
import { type SpeechParts, wordsOfSpeech } from './voices/speech.ts';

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
  /** Nothing where faces cannot be looked at. */
  performers?: Performers;
  /** What is spoken in a file, as its transcript. */
  keepWords?: SpeechParts['keepWords'];
  /** Presenters. `used`: one of them speaks in another video now. */
  avatars?: { chooseLook: ChooseLook; used: (avatar: string, video: string) => Promise<void> };
  /** Whether somebody's face is seen in a video. */
  showsPeople?: (file: string) => Promise<boolean>;
  /** Some project's list is another one now. */
  changed: () => void;
  /** What an earlier launch has left under way is gone after again. */
  resumed?: (project: Folder, row: CreationRow) => void;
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

const trouble = 'Something went wrong while this was being made. Try again; you won’t be charged twice.';

/** Media that the maker's service makes for projects. What is paid for comes into its project, also after a restart. */
export function createCreations(parts: CreationParts) {
  const { changed, importFile, keepAwake, keepWords, payer, performers, resumed, serviceAddress, showsPeople, signal } =
    parts;
  const { avatars, pausesMs, pollMs = 5000 } = parts;
  /** By project and id. */
  const followed = new Map<string, Promise<void>>();

  /** Often while somebody waits for it, then ever more seldom, for a day. */
  function* pauses(createdAt: number): Generator<number, undefined> {
    for (const end = Date.now() + callMs; Date.now() < end;) yield pollMs;
    for (let pause = recheckMs; Date.now() < createdAt + dayMs; pause = Math.min(2 * pause, 10 * recheckMs))
      yield pause;
  }

  async function keep(project: Folder, row: CreationRow, news: Partial<CreationRow>): Promise<void> {
    if (await keepCreation(project, { ...row, ...news })) changed();
  }

  /** What becomes of the row. `isWanted`: more may be ordered for it; else only what was ordered before is gone after. */
  async function bring(
    project: Folder,
    row: CreationRow,
    paying: Payer,
    isWanted: () => boolean,
  ): Promise<Partial<CreationRow>> {
    const { id, input, via } = row;
    const isNew = isWanted();
    const parts = {
      ...{ serviceAddress, signal, pausesMs },
      importFile: async (file: string, name: string) => importFile(project, file, name, { signal, via }),
    };
    const order = async (key: string, body: () => Promise<object>): Promise<Brought> =>
      bringOrder(
        project,
        {
          ...{ key, from: creationKinds[input.kind], name: (job: string, index: number) => nameOf(input, job, index) },
          ...(input.kind === 'video' ? withRecipe(project, key, input, body) : { body }),
          ...(input.kind === 'voice' && {
            made: async ([file]: MadeFile[], job: Data) => keepWords?.(project, file!.path, wordsOfSpeech(job)),
          }),
          ...(input.kind === 'avatar' && {
            made: async (_files: MadeFile[], { id: video }: { id: string }) =>
              avatars?.used(input.avatar_group_id ?? input.avatar_id!, video),
          }),
          ...(!isWanted() && { body: undefined }),
          late: 'Still rendering after a day. Automatic checks paused; reopen this project to check again.',
        },
        paying,
        { ...parts, between: pauses(isNew ? Date.now() : row.createdAt) },
      );
    if (input.kind !== 'video' || !isSeveral(input))
      return order(id, async () => {
        if (input.kind === 'video' && showsPeople) await checkGuides(project, input, showsPeople);
        return (creationKinds[input.kind] as Kind).body(input, project, avatars?.chooseLook);
      });
    return makeOfSeveral(project, id, input, {
      ...{ ...parts, order, isWanted, performers },
      tell: (message) =>
        void keep(project, row, { message }).catch((failure: unknown) => noteError(failure, 'creationRecord')),
    });
  }

  /** One at a time for each row. */
  function follow(project: Folder, row: CreationRow, paying: Payer, isWanted: () => boolean): Promise<void> {
    const key = `${project}\n${row.id}`;
    const running = followed.get(key);
    if (running) return running;
    const ending = bring(project, row, paying, isWanted)
      .catch((failure: unknown): Partial<CreationRow> | undefined => {
        if (signal.aborted) return undefined;
        if (!isRefusal(failure)) noteError(failure, 'creation');
        return { state: 'failed', message: isRefusal(failure) ? failure.message : trouble };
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
      for (const row of paying ? rows : []) {
        if (row.state !== 'running' && row.state !== 'waiting') continue;
        const isKnown = followed.has(`${project}\n${row.id}`);
        void follow(project, row, paying!, () => false);
        if (!isKnown) resumed?.(project, row);
      }
      return relocateFiles(project, rows);
    },

    /**
     * Settles when it is there or will not come, and for what takes long after ten minutes. `isWanted`: asked before each
     * thing that is paid for; a long clip is several.
     */
    async generate(
      project: Folder,
      asked: unknown,
      {
        id,
        isWanted = () => true,
        job,
        target,
        via,
      }: Pick<CreationRow, 'id' | 'job' | 'via'> & { isWanted?: () => boolean; target?: MakingTarget | undefined },
    ): Promise<void> {
      if (!uuid.test(id)) throw new Error('A creation request id must be a UUID.');
      const { data: input, error } = creationRequest.safeParse(asked);
      if (!input) throw new Refusal(error.issues[0]?.message ?? 'That cannot be made.');
      const refused = input.kind === 'avatar' ? avatarRefusal(input, await flagOn('desktop-orrery-6')) : null;
      if (refused !== null) throw new Refusal(refused);
      const paying = payer();
      if (!paying) throw new Refusal('Making media needs a Zentrik account. Sign in, then try again.');
      const known = (await readCreations(project)).find((row) => row.id === id);
      const row: CreationRow = {
        ...{ createdAt: Date.now(), ...known, id, via, input, state: 'running', ...nothingYet },
        ...(job !== undefined && { job }),
        ...(target && makingTarget.parse(target)),
      };
      await keep(project, row, {});
      const rest = keepAwake?.();
      await answerWithin(follow(project, row, paying, isWanted), callMs).finally(rest);
    },

    /** What a wish will cost, in credits of the plan, and at most; nothing where that is not known. */
    async creditsFor(project: Folder, request: CreationRequest): Promise<Pick<PaidWish, 'credits' | 'most'>> {
      if (request.kind === 'video' && request.finish_2k !== undefined)
        return { credits: await largerCredits(project, request.finish_2k) };
      if (request.kind === 'video' && request.reperform_job !== undefined)
        return (await reperformCredits(project, request.reperform_job)) ?? {};
      return { credits: wishPrice(request)?.amount };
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
  body: (request: CreationRequest, project: Folder, chooseLook?: ChooseLook) => Promise<object>;
}

function nameOf(request: CreationRequest, job: string, index: number): string {
  if (request.kind === 'image') return `Zentrik image ${job.slice(-8)} ${index + 1}`;
  const wished = request.kind === 'video' && !isSeveral(request) ? request.name : undefined;
  return wished ?? `Zentrik ${request.kind} ${job.slice(-8)}`;
}

/** So that the clip can be made again as it was, or larger. */
const withRecipe = (project: Folder, key: string, request: VideoRequest, body: () => Promise<object>) => ({
  async body() {
    const asked = await body();
    await noteOrder(project, key, request, asked);
    return asked;
  },
  made: async ([file]: MadeFile[], { id, seed }: { id: string; seed?: unknown }) =>
    keepClipRecipe(project, key, file!, { request, video_id: id, seed }),
});
