/*
 * Orders pictures, clips, presenters and music from a paid service, and imports videos from links.
 * A paid wish is priced, put through `allowed`, and only then ordered under an id derived from the
 * call and the request. The order is read back from the list of creations, and its state decides
 * the answer: files, a refusal, or word that it is still being made and will be announced later.
 * The import takes a shorter way, with no price and no order.
 */
import type { Creations } from '@vantora/making/creations.ts';
import type { LinkImports } from '@vantora/making/linkImports.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import type { noteSpent } from '@vantora/runs/spentCredits.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { createHash } from 'node:crypto';
import { z } from 'zod';
import { withEvidence } from '../evidence/withEvidence.ts';
import { type LateCreations, madeNouns } from '../making/lateCreations.ts';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import { clipTools } from './clipTools.ts';
import { presenterTool } from './presenterTool.ts';
import type { Reperformances } from './reperformInput.ts';

/** Runs what costs something. The person is asked where somebody else's work may have led to it. */
export type AllowPaid = <Result>(
  project: Folder,
  action: string,
  work: () => Promise<Result>,
  credits?: number | null,
  most?: number,
) => Promise<Result>;

/** Tells the person what a request has used, where it was taken from their plan. For use within the paid work. */
export type NoteSpent = (job: string | undefined, item: Parameters<typeof noteSpent>[2]) => void;

/**
 * `creations`, `late` and `spent` are tied together by the order's id, so all of them must be
 * given the same one.
 */
interface MakingParts {
  creations: Pick<Creations, 'creditsFor' | 'generate' | 'list'>;
  linkImports: LinkImports;
  /** Nobody has stopped the request. */
  isWanted: (job: string | undefined) => boolean;
  /** Somebody is signed in who can pay, and the request may make media. */
  canMake: (call: Pick<ToolCall, 'job'>) => Promise<boolean>;
  allowed: AllowPaid;
  /** Tell the person what lacks. */
  keyCards: KeyCards;
  spent: NoteSpent;
  late: Pick<LateCreations, 'expect' | 'isAsked' | 'isKnown'>;
  reperformances: Reperformances;
}

/**
 * Shared endings of the teaching texts. The promise in `again` rests on `idOf`, which gives equal
 * input the same id.
 */
const costs = 'It costs the person credits: make what the film needs, and look at the result before you make another.';
const again = 'Called again with the same input it goes on with the same order and is not paid twice.';
/**
 * 590 seconds, just under ten minutes, as the longest wait for an import.
 */
const callMs = 590_000;
const prompt = z.string().trim().min(1).max(5000);
const file = z.string().min(1).max(1000);

/** As an id of its own: the same wish in the same request is one order. */
function idOf(call: ToolCall, request: CreationRequest): string {
  // Hashes the JSON text of the order and the request, so any changed field, such as a second
  // picture, makes a new id. Calls without an `order` share "app": for them the request alone
  // decides.
  const hash = createHash('sha256')
    .update(JSON.stringify([call.order ?? 'app', request]))
    .digest('hex');
  // Uses the first 32 of the 64 hex digits, grouped 8-4-4-4-12 in the form of a UUID.
  return [hash.slice(0, 8), hash.slice(8, 12), hash.slice(12, 16), hash.slice(16, 20), hash.slice(20, 32)].join('-');
}

/** Pictures, clips and music that a service makes from words, and videos that the web has already. */
export function buildMakingTools({
  allowed,
  canMake,
  creations,
  isWanted,
  keyCards,
  late,
  linkImports,
  reperformances,
  spent,
}: MakingParts): ToolFamily {
  async function make(call: ToolCall, action: string, request: CreationRequest, id?: string) {
    // The price is fetched first because it is part of what `allowed` decides on. The order sits
    // inside the callback, so nothing is ordered unless `allowed` runs it.
    const { credits, most } = await creations.creditsFor(call.project, request);
    return allowed(call.project, action, async () => order(call, request, credits, id), credits, most);
  }

  /** Several at once are one question to the person. What is made is not lost for one that is refused. */
  async function makeEach(call: ToolCall, action: string, requests: readonly CreationRequest[]) {
    // `Promise.all` keeps the order of the requests, which lets `prices[at]` below belong to the
    // request at the same place.
    const prices = await Promise.all(requests.map(async (request) => creations.creditsFor(call.project, request)));
    // An unknown price counts as 0 in the sum: 10, null and 5 are asked for as 15. Each order
    // still gets its own price, null included.
    const credits = prices.reduce((sum, price) => sum + (price.credits ?? 0), 0);
    // Turns a refusal into an answer in that request's place, with the prompt to recognise it by.
    // Any other failure is thrown on and fails the whole call.
    const orLacking = (request: CreationRequest) => (failure: unknown) => {
      if (!(failure instanceof Refusal)) throw failure;
      return { answer: failure.message, prompt: request.prompt };
    };
    const work = async () =>
      Promise.all(
        requests.map(async (request, at) => order(call, request, prices[at]!.credits).catch(orLacking(request))),
      );
    return allowed(call.project, action, work, credits);
  }

  // Places one order and reports how far it got. `id` can be handed in by a caller that has its
  // own; otherwise equal input leads back to the same order.
  async function order(
    call: ToolCall,
    request: CreationRequest,
    credits: number | null | undefined,
    id = idOf(call, request),
  ) {
    const { project } = call;
    // `isWanted` is a function, so the making can ask again later whether somebody has stopped the
    // request.
    const how = { id, via: 'tool', job: call.job, isWanted: () => isWanted(call.job) } as const;
    // `isAsked` comes before the making starts and `isKnown` once the row has been read, so `late`
    // knows of the id for the whole time in between.
    late.isAsked(id);
    await creations.generate(project, request, how);
    // What counts is the row in the list, not what `generate` returns. It may be missing, and then
    // the answer below is that work goes on.
    const row = (await creations.list(project)).find((one) => one.id === id);
    late.isKnown(id);
    // Told for orders still in the making as well, but not for failed ones, nor where the price is
    // zero or unknown.
    if (credits && row && row.state !== 'failed') {
      const noun = madeNouns[request.kind];
      spent(call.job, {
        ...{ id, credits },
        what: noun.charAt(0).toUpperCase() + noun.slice(1),
        how: request.prompt,
        files: row.files.map(({ path }) => path),
      });
    }
    if (row?.state === 'done') {
      const [first] = row.files;
      // Files without a `job` are skipped; the ids are given for video and avatar alone.
      const jobs = row.files.flatMap(({ job }) => job ?? []);
      return {
        files: row.files.map(({ path }) => path),
        ...(first?.seconds && { seconds: first.seconds }),
        ...((request.kind === 'video' || request.kind === 'avatar') && { video_ids: jobs }),
        ...(row.message !== null && { answer: row.message }),
        ...(await withEvidence(project, { path: first?.path }, call)),
      };
    }
    // Before the throw below, so that the person also sees what is lacking when the order has
    // failed.
    if (row?.need) keyCards.show(call.job, row.need, { makes: madeNouns[request.kind], prompt: request.prompt });
    if (row?.state === 'failed') throw new Refusal(row.message ?? 'This was not made.');
    // Only a call within a job can be told later. Reached when the row is neither done nor failed.
    if (call.job !== undefined) late.expect(id, { job: call.job, project });
    return {
      status: 'working',
      next: 'Still being made. Go on with other work: you are told when it is there. Or call this tool again with the same input to wait for it; it is not paid twice.',
    };
  }

  // The family is offered only where `canMake` says yes, and that covers the free import too.
  return {
    about:
      'What these tools do not make, a script of yours can order where ZENTRIK_API_KEY is set: the Zentrik API answers at $ZENTRIK_API_BASE to `x-api-key: $ZENTRIK_API_KEY`, for example POST /v3/video-translations with `video` and `output_languages`. It costs the person credits as well. The same body again goes on with the same order; another `idempotency-key` is another order.',
    isOffered: canMake,
    tools: [
      tool({
        name: 'image.generate',
        teaches: `Have a picture made from words, into the project's assets. Say what is seen, the light, the lens or the medium, and where there must be room for type; name no artists. For a series keep one sentence about the look the same in all of them, and give the first picture as a reference to the next. ${costs} ${again}`,
        looksOnly: false,
        costs: true,
        input: {
          prompt,
          aspect_ratio: z.enum(['16:9', '9:16', '1:1', '4:3', '3:4']).default('16:9'),
          references: z.array(file).max(9).default([]).describe('Pictures of the project that it is to follow'),
          num_images: z.int().min(1).max(4).default(1),
        },
        // `kind` picks the sort of creation; the rest of the wish goes into the request as the
        // schema left it, defaults included, and so into the id.
        use: (wish, call) => make(call, 'make a picture', { kind: 'image', ...wish }),
      }),
      ...clipTools(make, `${costs} ${again}`, reperformances),
      presenterTool({ make, makeEach }, `${costs} ${again}`),
      tool({
        name: 'music.generate',
        teaches: `Have a piece of music made. Say tempo, instruments, mood and how it begins and ends; ask for the film's length and a few seconds more. ${costs} ${again}`,
        looksOnly: false,
        costs: true,
        input: {
          prompt,
          duration_seconds: z.int().min(5).max(300).optional(),
          instrumental: z.boolean().default(true),
        },
        use: (wish, call) => make(call, 'make music', { kind: 'music', ...wish }),
      }),
      tool({
        name: 'video.downloadFromLink',
        teaches:
          "Imports a video from a link into the project's assets: a TikTok video, an Instagram reel or post (a post with several items answers with every item, in order, as `items`), or an X post. Needs the person signed in, costs nothing, and takes from a few seconds to a few minutes. Only when the person gave you the link and may use the video.",
        looksOnly: false,
        input: {
          url: z
            .url({ protocol: /^https?$/ })
            .max(2000)
            .describe('The video’s https link'),
        },
        async use({ url }, { project, signal }) {
          // Ends at whichever comes first, the stop of the call or the time limit.
          const brought = await linkImports.bringIn(project, url, AbortSignal.any([signal, timeLimit(callMs)]));
          // Generic so that each item keeps its own fields in the type while evidence is added to
          // it.
          const measured = async <Brought extends { path: string }>(one: Brought) =>
            withEvidence(project, one, { signal, edited: true });
          if ('path' in brought) return measured(brought);
          // Three shapes are possible: one file with a `path`, a post with `items`, which are
          // measured together and keep their order, or neither, which is passed on as it is.
          return 'items' in brought ? { ...brought, items: await Promise.all(brought.items.map(measured)) } : brought;
        },
      }),
    ],
  };
}
