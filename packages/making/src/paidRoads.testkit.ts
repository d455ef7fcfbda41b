/*
 * Builds launches of the app whose payer talks to a test service, and lists the paid orders that
 * can be tried with them. `beginLife` puts a step before and after each request and each file
 * import, which is where a test can end a launch. Each road's `ask` gets such a launch and a wish,
 * calls the making code and tells whether the result is there. The launch is new at each try while
 * project and id stay, so only what lies in the project or at the service outlasts it.
 * `makeFootage` and then `makeProject` have to run first, because the roads name files in
 * `assets`.
 */
import { openPayer } from '@vantora/account/paying/openPayer.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { request } from '@vantora/system/http/request.ts';
import { randomUUID } from 'node:crypto';
import { access, copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { speak } from '../../../dev/speech/speak.ts';
import type { ChooseLook } from './avatars/avatarBody.ts';
import { createAvatarLibrary } from './avatars/avatarLibrary.ts';
import { createAvatarMaker } from './avatars/createAvatar.ts';
import { makeBackground } from './backgrounds/newBackground.ts';
import { removeByService } from './backgrounds/removeByService.ts';
import { type CreationParts, createCreations } from './creations.ts';
import { lipsync } from './lips/lipsync.ts';
import { createReferenceReader } from './references/readReference.ts';
import { createFaceStore } from './reperform/faceStore.ts';
import { readJob, type ReperformJob, saveJob } from './reperform/job.ts';
import type { Performers } from './reperform/performers.ts';
import { revoice } from './revoice/revoice.ts';
import { cloneVoice } from './voices/cloneVoice.ts';
import { makeSpeech } from './voices/speech.ts';

/**
 * Reaches the payer only in a life with `hasKey`; the test fills a purse under the same key.
 */
export const ownKey = 'zk_test_000000000001';

export interface Life {
  /** Of the maker's services. */
  address: string;
  owner: string;
  token: string;
  hasKey: boolean;
  hasCredits: boolean;
  /** Before and after everything that others see of it. Who dies there never comes back from it. */
  step: () => Promise<unknown>;
  /** Hears each idempotency key that leaves. */
  sent: (key: string) => void;
}

/** What one launch of the app has at hand to make things with. */
export function beginLife({ address, hasCredits, hasKey, owner, sent, step, token }: Life) {
  // One call takes two steps. If `step` lets one through and holds the second, the request is made
  // and answered but the answer never reaches the caller: that is the case of a charge nobody has
  // heard of.
  const mortal =
    <Args extends unknown[], Answer>(act: (...args: Args) => Promise<Answer>) =>
    async (...args: Args): Promise<Answer> => {
      await step();
      const answer = await act(...args);
      await step();
      return answer;
    };
  // Everything the payer asks about is fixed here, except what differs from life to life: the
  // account, its token, whether there is a key and whether the plan can pay.
  const payer = openPayer({
    access: async () => ({ token, owner, named: null, zentrik: address, zentrikApi: address, snipfoldApi: address }),
    address: async () => address,
    keyRejected: () => undefined,
    ownKey: async () => (hasKey ? ownKey : undefined),
    // `hasCredits` decides only `canPay`. The plan stays subscribed and covers the features of all
    // paid routes, so a life without credits fails for want of them and not for want of a plan.
    plan: async () => ({
      ...{ subscribed: true, canPay: hasCredits, free: new Set(), left: 9 },
      spend: new Set(Object.values(paidRoutes).flatMap(({ feature }) => feature)),
    }),
    forgetPlan: () => undefined,
    confirmed: async () => true,
    fetch: mortal(async (link, options) => {
      // Noted after the first step and before the request, so the key of a launch that died
      // earlier is not counted as sent. Requests without such a header, such as mere questions,
      // are not noted.
      const key = new Headers(options?.headers as Record<string, string>).get('idempotency-key');
      if (key) sent(key);
      return request(link, options);
    }),
  });
  return {
    payer: () => payer,
    serviceAddress: async () => address,
    importFile: mortal(async (project: Folder, file: string, name: string): Promise<ProjectPath> => {
      // Replaces a file of the same name, so a repeated import under one name leaves a single
      // file.
      await copyFile(file, join(project, 'assets', name));
      return `assets/${name}`;
    }),
    keepWords: async () => undefined,
    pollMs: 5,
    pausesMs: [1],
    stop: new AbortController(),
  };
}

/**
 * A launch from `beginLife` has neither of the two picked parts; the roads that need one add it
 * before they call `create`.
 */
type App = ReturnType<typeof beginLife> & Pick<CreationParts, 'avatars' | 'performers'>;

interface Wish {
  project: Folder;
  /** The same at every try. */
  id: string;
}

export interface PaidRoad {
  /** How many things it buys, and from where. */
  charges: number;
  /**
   * The path on which the test lets the service fail.
   */
  route: string;
  /** Belongs to whoever has paid for it: another account gets one of its own. */
  isOwned?: true;
  /** How often it is tried out; some take long to make. */
  tries: number;
  /** Whether it has come. Else the person tries again. */
  ask: (app: App, wish: Wish) => Promise<boolean>;
}

/** What the wishes are about. */
export async function makeFootage(folder: Folder): Promise<void> {
  await mkdir(folder, { recursive: true });
  await speak(join(folder, 'talk.wav'), '1-20');
  await speak(join(folder, 'words.mp4'), '1-6');
  // A red box, 40 wide and 60 high, stands on green for two seconds at 10 frames a second, which
  // makes 20 frames. Its upper part is where `performersIn` reports a face.
  const person = 'color=0x00b140:s=160x90:r=10:d=2,drawbox=x=60:y=30:w=40:h=60:c=red:t=fill';
  await runFfmpeg(['-f', 'lavfi', '-i', person, '-pix_fmt', 'yuv420p', join(folder, 'talk.mp4')]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=0xe8b894:s=64x64', '-frames:v', '1', join(folder, 'ada.png')]);
}

export async function makeProject(project: Folder, footage: Folder): Promise<void> {
  await mkdir(join(project, 'assets'), { recursive: true });
  // Each project gets copies, so that wishes running at the same time do not work on the same
  // files.
  for (const name of ['talk.wav', 'words.mp4', 'talk.mp4', 'ada.png'])
    await copyFile(join(footage, name), join(project, 'assets', name));
}

/**
 * Turns a request into an `ask`. What the generating itself answers is not looked at: only the row
 * under the wish's id and the files on disk count.
 */
const create =
  (input: CreationRequest): PaidRoad['ask'] =>
  async (app, { id, project }) => {
    // Opened anew at each try, like after a restart, and bound to the signal of this launch.
    const creations = createCreations({ ...app, changed: () => undefined, signal: app.stop.signal });
    await creations.generate(project, input, { id, via: 'ui' });
    const row = (await creations.list(project)).find((one) => one.id === id);
    // A row that is missing or in another state means that the person presses again.
    if (row?.state !== 'done') return false;
    // Rejects when a file that the row names is not there, which the test takes as not come.
    for (const { path } of row.files) await access(join(project, path));
    // A row that is done but names no file does not count either.
    return row.files.length > 0;
  };

/**
 * A new working folder for each try, so nothing that a dead launch left in its own is found by its
 * path.
 */
const room = async (project: Folder) => {
  const folder = join(project, 'rooms', randomUUID());
  await mkdir(folder, { recursive: true });
  return folder;
};
/**
 * An answer without a path counts as not come. A path with no file behind it rejects instead of
 * giving false.
 */
const isThere = async (made: object, project: Folder) =>
  'path' in made && access(join(project, made.path as string)).then(() => true);

/**
 * The wish's id is not handed over. From one try to the next the project, the clip, its span and
 * the prompt are the same, while the folder is another.
 */
const behind =
  (kind: 'image' | 'video'): PaidRoad['ask'] =>
  async (app, { project }) => {
    const { file } = await makeBackground(
      project,
      {
        ...{ file: join(project, 'assets/talk.mp4'), span: { start: 0, end: 2 }, folder: await room(project) },
        ...{ signal: app.stop.signal, onProgress: () => undefined },
        wish: { prompt: 'A harbour', kind, width: 160, height: 90 },
      },
      app,
    );
    return access(file).then(() => true);
  };

const who = () => 'ada';

/**
 * One shot of 48 frames in two seconds, 24 a second, and one piece that covers all of it. The
 * piece wants one take and has none yet, which makes the one charge of this road.
 */
const reperformed: ReperformJob = {
  ...{ id: '0123456789ab', start: 0, seconds: 2, shots: [{ start: 0, end: 48 }], kept: [] },
  ask: { reference_video: 'assets/talk.mp4', references: ['assets/ada.png'], takes: 1 },
  pieces: [{ name: 'P0a', shot: 0, start: 0, end: 48, use: 48, want: 1, takes: [] }],
};

/** Whoever is seen in a file has the same face all the time. */
function performersIn(project: Folder): Performers {
  // The person in `talk.mp4` and the one in any other file get embeddings at right angles, [0, 1]
  // and [1, 0], so the two have no likeness at all.
  const look = (file: string) => ({
    size: { width: 160, height: 90 },
    faces: [{ x: 60, y: 30, w: 40, h: 40, embedding: file.endsWith('talk.mp4') ? [0, 1] : [1, 0] }],
  });
  const lookAt: LookAt = async (file) => look(file);
  return {
    ...{ lookAt, faces: createFaceStore(join(project, 'faces'), lookAt) },
    // One look for each frame asked for: from 0 to 2 seconds at a rate of 24 it gives 48, and a
    // part of a frame at the end is dropped.
    lookAlong: async (file, { end, rate, start }) =>
      Array.from({ length: Math.floor((end - start) * rate) }, () => look(file)),
    mayReplace: async () => true,
    removeFile: async () => undefined,
  };
}

/** Everything that costs. */
export const paidRoads = {
  'a picture': { charges: 1, route: paidRoutes.image.path, tries: 40, ask: create({ kind: 'image', prompt: 'Gulls' }) },
  music: {
    charges: 1,
    route: paidRoutes.music.path,
    tries: 6,
    ask: create({ kind: 'music', prompt: 'A waltz', duration_seconds: 5 }),
  },
  'a clip': {
    charges: 1,
    route: paidRoutes.video.path,
    tries: 3,
    ask: create({ kind: 'video', prompt: 'Gulls', duration: 5 }),
  },
  'a clip of two pieces': {
    charges: 2,
    route: paidRoutes.video.path,
    tries: 2,
    ask: create({
      ...{ kind: 'video', prompt: 'Gulls' },
      segments: ['They rise', 'They land'].map((prompt) => ({ prompt, duration: 10 })),
    }),
  },
  'a person in the place of another': {
    charges: 1,
    route: paidRoutes.video.path,
    tries: 3,
    async ask(app, wish) {
      const { project } = wish;
      // Saved only if the project has no such job yet. Saving the blank one at each try would
      // replace whatever an earlier launch has left in it.
      if (!(await readJob(project, reperformed.id))) await saveJob(project, reperformed);
      const what = { kind: 'video', prompt: 'Me', reperform_job: reperformed.id } as const;
      return create(what)({ ...app, performers: performersIn(project) }, wish);
    },
  },
  'lips that follow a recording': {
    charges: 1,
    route: paidRoutes.lipsync.path,
    isOwned: true,
    tries: 3,
    async ask(app, { project }) {
      // The same two files at every try, and no id: nothing else tells that this is the order of
      // before.
      const wish = { video: 'assets/talk.mp4', audio: 'assets/talk.wav' };
      return isThere(await lipsync(project, wish, { signal: app.stop.signal, waitMs: 20_000 }, app), project);
    },
  },
  'a voice that speaks': {
    charges: 1,
    route: paidRoutes.speech.path,
    tries: 10,
    // The wish's id is the call key, so a second launch asks for the same speech and not for
    // another one.
    ask: async (app, { id, project }) =>
      isThere(
        await makeSpeech(
          project,
          { text: 'one two', voice_id: 'voice00' },
          { callKey: id, signal: app.stop.signal },
          app,
        ),
        project,
      ),
  },
  'a voice that is cloned': {
    charges: 1,
    route: paidRoutes.clone.path,
    tries: 5,
    async ask({ payer, stop }, { id, project }) {
      const what = { file: join(project, 'assets/talk.wav'), name: 'Ada', callKey: id };
      const made = await cloneVoice(project, what, payer(), stop.signal);
      // A voice that exists but is not yet `ACTIVE` has not come; the next try asks again with the
      // same call key.
      return 'voice_id' in made && made.status === 'ACTIVE';
    },
  },
  'a video with another voice': {
    charges: 1,
    route: paidRoutes.revoice.path,
    tries: 3,
    async ask(app, { project }) {
      // Six words of 0.3 seconds with pauses of 0.1 between them: the second lasts from 0.4 to 0.7
      // and the last ends at 2.3.
      const words = [1, 2, 3, 4, 5, 6].map((word) => ({
        ...{ id: `w${word}`, text: String(word), seat: 0 },
        ...{ start: 0.4 * (word - 1), end: 0.4 * word - 0.1 },
      }));
      const wish = { recording: 'assets/words.mp4', voice_id: 'mine', words };
      // Takes the payer itself, where other makers take a function that gives it.
      return isThere(await revoice(project, wish, { ...app, payer: app.payer() }, app.stop.signal), project);
    },
  },
  'a presenter': {
    charges: 1,
    route: paidRoutes.avatarVideo.path,
    tries: 3,
    async ask(app, wish) {
      const { chooseLook } = createAvatarLibrary({ payer: app.payer, who });
      const avatars = {
        // Hands on the group and the manner only, and adds the signal of this launch, so that
        // stopping it also ends the choice of a look.
        chooseLook: async (...[group, how]: Parameters<ChooseLook>) => chooseLook(group, how, app.stop.signal),
        used: async () => undefined,
      };
      return create({ kind: 'avatar', prompt: 'one two', avatar_group_id: 'avatar2' })({ ...app, avatars }, wish);
    },
  },
  'an avatar': {
    charges: 1,
    route: paidRoutes.avatar.path,
    isOwned: true,
    tries: 6,
    async ask(app, { project }) {
      // The records lie in the project, so a maker of a later launch is given the same ones.
      const maker = createAvatarMaker({
        ...{ ...app, records: project, signal: app.stop.signal },
        ...{ changed: () => undefined, notify: () => undefined },
      });
      const made = await maker.create({ file: join(project, 'assets/ada.png'), name: 'Ada' }, app.stop.signal);
      // The road ends once the avatar waits in the state `consent`; nobody gives that consent
      // here.
      return 'state' in made && made.state === 'consent';
    },
  },
  'a clip without its background': {
    charges: 1,
    route: paidRoutes.background.path,
    isOwned: true,
    tries: 3,
    async ask(app, { project }) {
      const file = join(project, 'assets/talk.mp4');
      // The folder is new each time, but the records go by the project, which stays.
      const work = { file, name: 'talk.mp4', folder: await room(project), signal: app.stop.signal };
      const { file: made } = await removeByService(project, { ...work, onProgress: () => undefined }, app);
      return access(made).then(() => true);
    },
  },
  'a video that is read': {
    charges: 1,
    route: paidRoutes.reading.path,
    isOwned: true,
    tries: 4,
    async ask(app, { project }) {
      const read = createReferenceReader({ ...app, records: project, signal: app.stop.signal });
      const answer = await read({ file: join(project, 'assets/talk.mp4') });
      // Text or null in place of an object counts as not read.
      return typeof answer === 'object' && answer !== null;
    },
  },
  'a picture behind a clip': { charges: 1, route: paidRoutes.image.path, tries: 6, ask: behind('image') },
  'a video behind a clip': { charges: 1, route: paidRoutes.video.path, tries: 3, ask: behind('video') },
} satisfies Record<string, PaidRoad>;
