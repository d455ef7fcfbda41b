/*
 * Plays a service that makes media: an order is checked, paid for and turned into a job, and
 * ffmpeg or the drawing and speech helpers produce its files. A table describes each kind of
 * product by its route, price, maker and form of answer, and install builds the same four routes
 * from every row. Jobs, orders by key and finished work live in maps for as long as the process
 * runs. Makers also write facts, such as a seed or word times, that are told beside the links.
 * Kinds marked as later answer with an id at once; the others wait until the files are there.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import type { CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { backgroundPrice, wishPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Context } from 'hono';
import { createHash, randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { House } from '../house.ts';
import { hear } from '../../speech/hear.ts';
import { playTones, speak, spelled, type ToneWord } from '../../speech/speak.ts';
import { actAgain, inFolder } from '../makingClips.ts';
import { drawPrompt } from '../makingPictures.ts';

type Wish = Record<string, unknown> & { prompt: string };

/**
 * A job starts as processing with no files and no facts. Success fills in all three fields in one
 * step, so a reader never sees it completed without its files.
 */
interface Job {
  accountId: string;
  status: 'processing' | 'completed' | 'failed';
  files: Buffer[];
  /** Fields of the finished answer beside its files. */
  facts: Record<string, unknown>;
}

/** What was uploaded for it. */
type Asset = { bytes: Uint8Array; seconds: number } | undefined;

interface Kind {
  route: string;
  ending: string;
  usd: (wish: Wish, asset: Asset) => number;
  /**
   * Besides returning the files, a maker may fill in facts. The scale shrinks or enlarges the
   * frame of generated clips.
   */
  make: (wish: Wish, facts: Job['facts'], scale: number, asset: Asset) => Promise<Buffer[]>;
  /** As the answer names the finished files. */
  told: (links: string[]) => object;
  /** The answer to the order does not wait for the work. */
  later?: boolean;
  /** It is made of a file, not of words. */
  of?: 'video' | 'speech';
  /** How the answer to the order names it. */
  idField?: string;
}

const linkSeconds = 3600;
const frame: Record<string, [width: number, height: number]> = {
  '16:9': [960, 540],
  '9:16': [540, 960],
  '1:1': [720, 720],
  '4:3': [800, 600],
  '3:4': [600, 800],
};
/**
 * A missing or unknown aspect ratio falls back to 16:9.
 */
const shapeOf = ({ aspect_ratio: aspect }: Wish) => frame[String(aspect)] ?? frame['16:9']!;
/**
 * Sides are rounded to even numbers because yuv420p halves the colour planes both ways. A side of
 * 540 at scale 0.25 would be 135 and becomes 136.
 */
const sized = (sides: [number, number], scale: number) =>
  sides.map((side) => 2 * Math.round((side * scale) / 2)) as [number, number];
/**
 * Only real numbers count; a number sent as a string gets the fallback as well.
 */
const numberOf = (value: unknown, otherwise: number) => (typeof value === 'number' ? value : otherwise);

/** A picture or recording that came along with the wish. */
function partOf(value: unknown): Buffer | undefined {
  // The value may be one part or a list of them; of a list only the first is used.
  const { data } = ([value].flat()[0] ?? {}) as { data?: unknown };
  return typeof data === 'string' ? Buffer.from(data, 'base64') : undefined;
}

/**
 * Three sines in the ratio 1 : 1.25 : 1.5 form a major chord, so 200 Hz sounds with 250 and 300.
 * The last factor swells between 0.2 and 1 every four seconds, and the sum stays within 0.36 of
 * full level, so it does not clip.
 */
const chord = (seconds: number, hz: number) =>
  `aevalsrc='0.12*(sin(2*PI*${hz}*t)+sin(2*PI*${hz * 1.25}*t)+sin(2*PI*${hz * 1.5}*t))*(0.6+0.4*sin(2*PI*t/4))':s=48000:d=${seconds}`;
/**
 * The first byte of the hash picks one of 24 pitches from 110 to 340 Hz in steps of 10. The same
 * words give the same pitch every time.
 */
const pitchOf = (words: string) => 110 + (createHash('sha256').update(words).digest()[0]! % 24) * 10;

/** The list that people are shown before they buy. */
const costOf = (wish: Wish & { kind: CreationKind }) =>
  (wishPrice(wish as CreationRequest)?.exact ?? 0) / planCreditsPerCost;

const kinds: Kind[] = [
  {
    route: '/v3/images',
    ending: 'png',
    usd: (wish) => costOf({ ...wish, kind: 'image' }),
    // One picture is drawn if no number was asked for. The take number tells the drawings of one
    // prompt apart, and the frame is used at its full size, without the scale.
    make: (wish) =>
      Promise.all(
        Array.from({ length: numberOf(wish.num_images, 1) }, (_, take) => drawPrompt(wish.prompt, shapeOf(wish), take)),
      ),
    told: (links) => ({ images: links.map((url) => ({ url })) }),
  },
  {
    route: '/v3/models/videos',
    ending: 'mp4',
    later: true,
    // The price list calls the reference pictures "references", so the field is renamed before the
    // price is worked out.
    usd: ({ reference_images: references, ...wish }) => costOf({ ...wish, references, kind: 'video' }),
    async make(wish, facts, scale) {
      // The seed is told in the answer, also when the caller sent none and it was derived from the
      // prompt.
      facts.seed = numberOf(wish.seed, pitchOf(wish.prompt));
      // At scale 1 a 16:9 clip is 960x540, and 1440x810 when 2k is asked for.
      const [width, height] = sized(shapeOf(wish), wish.resolution === '2k' ? 1.5 * scale : scale);
      const seconds = numberOf(wish.duration, 5);
      const [first, voice] = [partOf(wish.image), partOf(wish.reference_audio)];
      const guide = partOf(wish.reference_videos);
      // With a guiding video the clip is acted again after it, and the still picture further down
      // plays no part.
      if (guide)
        return [
          await actAgain(wish.prompt, {
            guide,
            face: partOf(wish.reference_images)!,
            voice,
            seconds,
            size: [width, height],
          }),
        ];
      return [
        await inFolder(async (folder) => {
          const [still, sound] = [join(folder, 'still.png'), join(folder, 'voice')];
          // A drawn picture is a quarter larger than the frame each way, which leaves room for the
          // camera to travel: at a width of 960 the picture has 1200, and the crop slides over the
          // spare 240 during the clip.
          await writeFile(still, first ?? (await drawPrompt(wish.prompt, [width * 1.25, height * 1.25], 0)));
          if (voice) await writeFile(sound, voice);
          // What it goes on from is the first frame, as it is; then the camera moves in.
          const whole = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
          // The looped still already supplies 24 frames a second, so d=1 gives one frame out for
          // each one in. The zoom grows by 1/4800 a frame, to about 1.025 after five seconds, and
          // x and y keep it centred.
          const nearer = "zoompan=z='1+on/4800':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2':d=1:fps=24";
          // A picture that was sent may have any shape, so it is scaled to cover the frame and
          // cropped before the zoom. A drawn one has its known margin and is only panned.
          const move = first
            ? `${whole},${nearer}:s=${width}x${height}`
            : `crop=${width}:${height}:x='(iw-ow)*t/${seconds}':y='(ih-oh)/2'`;
          // The filter apad adds endless silence after a voice that is too short, and the second
          // -t ends picture and sound at the wanted length. Without that limit the padded sound
          // would not end.
          return [
            ...['-loop', '1', '-framerate', '24', '-t', String(seconds), '-i', still],
            ...(voice ? ['-i', sound] : ['-f', 'lavfi', '-i', chord(seconds, pitchOf(wish.prompt))]),
            ...['-vf', `${move},format=yuv420p`, '-t', String(seconds), '-af', 'apad'],
            ...['-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac', '-movflags', '+faststart'],
          ];
        }, 'clip.mp4'),
      ];
    },
    told: ([video_url]) => ({ video_url }),
  },
  {
    route: '/v3/audio/music',
    ending: 'mp3',
    usd: (wish) => costOf({ ...wish, kind: 'music' }),
    async make(wish, facts) {
      const seconds = numberOf(wish.duration_seconds, 30);
      // The length is told back, so that a caller who named none learns of the 30 seconds.
      facts.duration_seconds = seconds;
      return [await inFolder(async () => ['-f', 'lavfi', '-i', chord(seconds, pitchOf(wish.prompt))], 'track.mp3')];
    },
    told: ([audio_url]) => ({ audio_url }),
  },
  {
    route: '/v3/videos',
    ending: 'mp4',
    later: true,
    // The order carries the engine as an object, while the price is looked up by its type alone.
    usd: ({ engine, ...wish }) => costOf({ ...wish, kind: 'avatar', engine: (engine as { type?: string })?.type }),
    async make(wish, facts, scale) {
      // The speech comes first because it sets the length of the video. This also fills in the
      // duration and the word times among the facts.
      const [speech] = await speakWords(wish, facts);
      const [width, height] = sized(shapeOf(wish), scale);
      const head = `drawbox=x=${width / 2 - 90}:y=${height / 2 - 130}:w=180:h=220:c=0xE8B894:t=fill`;
      const body = `drawbox=x=${width / 2 - 190}:y=${height / 2 + 90}:w=380:h=${height}:c=0x2F6F5E:t=fill`;
      // The mouth shows for 0.3 of every 0.4 seconds, which looks like talking but does not follow
      // the words.
      const mouth = `drawbox=x=${width / 2 - 30}:y=${height / 2 + 30}:w=60:h=16:c=0x5B2333:t=fill:enable='lt(mod(t,0.4),0.3)'`;
      return [
        await inFolder(async (folder) => {
          const sound = join(folder, 'speech.mp3');
          await writeFile(sound, speech!);
          // The boxes are painted in order, so the mouth must come after the head or it would be
          // covered. The colour source has no end of its own; -shortest stops it with the speech.
          return [
            ...['-f', 'lavfi', '-i', `color=0xD9E2EA:s=${width}x${height}:r=25`, '-i', sound],
            ...['-vf', [body, head, mouth, 'format=yuv420p'].join(), '-c:v', 'libx264', '-preset', 'veryfast'],
            ...['-c:a', 'aac', '-shortest', '-movflags', '+faststart'],
          ];
        }, 'presenter.mp4'),
      ];
    },
    told: ([video_url]) => ({ video_url }),
  },
  {
    route: '/v3/voices/speech',
    ending: 'mp3',
    usd: (wish) => costOf({ ...wish, kind: 'voice', voice_mode: 'instant' }),
    make: speakWords,
    told: ([audio_url]) => ({ audio_url }),
  },
  {
    route: '/v3/models/audio/sts',
    ending: 'wav',
    of: 'speech',
    usd: () => 0.3,
    make: async ({ audio }) => [await swapVoices(partOf(audio)!)],
    told: ([audio_url]) => ({ audio_url }),
  },
  {
    route: '/v3/lipsyncs',
    ending: 'mp4',
    later: true,
    of: 'video',
    idField: 'lipsync_id',
    // Two cents a second: a video of 10 seconds costs 0.20.
    usd: (_wish, asset) => 0.02 * (asset?.seconds ?? 0),
    make: async (_wish, _facts, _scale, asset) => [
      await inFolder(async (folder) => {
        const file = join(folder, 'video');
        await writeFile(file, asset!.bytes);
        // The size of an uploaded video is not known here, so the mouth is placed in fractions of
        // its width and height, not in pixels as for the presenter.
        const mouth = "drawbox=x=iw*0.46:y=ih*0.55:w=iw*0.08:h=ih*0.03:c=0x5B2333:t=fill:enable='lt(mod(t,0.4),0.3)'";
        return ['-i', file, '-vf', `${mouth},format=yuv420p`, '-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac'];
      }, 'lips.mp4'),
    ],
    told: ([video_url]) => ({ video_url }),
  },
  {
    route: '/v3/background-removals',
    ending: 'webm',
    later: true,
    of: 'video',
    usd: (_wish, asset) => (backgroundPrice(asset?.seconds ?? 0).exact ?? 0) / planCreditsPerCost,
    make: async (_wish, _facts, _scale, asset) => [
      await inFolder((folder) => keyOut(folder, asset!.bytes), 'front.webm'),
    ],
    told: ([foreground]) => ({ layers: { foreground } }),
  },
];

/** What has the colour of the corner is the background. */
async function keyOut(folder: string, video: Uint8Array): Promise<string[]> {
  // Returns only the arguments for ffmpeg; the name of the output comes from the caller. The video
  // has to be on disk first, since it is read twice: once for the colour and once for the keying.
  const file = join(folder, 'video');
  await writeFile(file, video);
  // The top left 2x2 pixels are averaged into one, which comes out as three raw bytes: red, green
  // and blue.
  const corner = [
    '-i',
    file,
    '-frames:v',
    '1',
    '-vf',
    'crop=2:2:0:0,scale=1:1,format=rgb24',
    '-f',
    'rawvideo',
    'pipe:1',
  ];
  const colour = (await runFfmpeg(corner)).output.subarray(0, 3).toString('hex');
  // The two numbers are how far a colour may differ from the corner and how softly the edge
  // blends. The pixel format needs its alpha plane, or the transparency would be lost.
  const key = `colorkey=0x${colour}:0.12:0.06,format=yuva420p`;
  // The sound is dropped. Alternate reference frames are turned off because ffmpeg's libvpx
  // encoder does not take them together with transparency.
  return [
    '-i',
    file,
    '-an',
    '-vf',
    key,
    '-c:v',
    'libvpx-vp9',
    '-deadline',
    'realtime',
    '-cpu-used',
    '8',
    '-auto-alt-ref',
    '0',
  ];
}

/** Whoever was the first speaker has the voice of the second now, at the same moments. */
async function swapVoices(recording: Buffer): Promise<Buffer> {
  // The recording is heard as tones with their times, and these are played again with only the
  // speaker changed. Speaker 0 becomes 1, and any other becomes 0.
  const heard = await hear(recording);
  return inFolder(async (folder) => {
    const spoken = join(folder, 'spoken.wav');
    await playTones(
      spoken,
      heard.map((tone) => ({ ...tone, speaker: tone.speaker === 0 ? 1 : 0 })),
    );
    return ['-i', spoken];
  }, 'voice.wav');
}

/**
 * The word for a number stands at that number minus one, so the index plus one gives the number
 * back.
 */
const numerals = Array.from({ length: 90 }, (_, at) => spelled(at + 1));

/** Each word is a tone, so that the speech that is played here can be heard and written down again. */
async function speakWords(wish: Wish, facts: Job['facts']): Promise<Buffer[]> {
  // Empty pieces are dropped, so that each word has exactly one tone and the word times can be
  // matched to the words by position.
  const said = wish.prompt.split(/\s+/).filter(Boolean);
  const speed = numberOf(wish.speed, 1);
  // Case and closing punctuation are ignored. A numeral found at index 6 gets tone 7; a word that
  // is not found gives 0, and its pitch then picks a tone from 1 to 89. A pitch of 110 gives 1 +
  // 21 = 22.
  const tones = said.map(
    (word) => numerals.indexOf(word.toLowerCase().replace(/\W+$/, '')) + 1 || 1 + (pitchOf(word) % 89),
  );
  let heard: ToneWord[] = [];
  const file = await inFolder(async (folder) => {
    const spoken = join(folder, 'spoken.wav');
    // The times are those of the recording before its tempo is changed. They are set inside the
    // callback, so they can be read only after inFolder has finished.
    heard = await speak(spoken, tones.map((tone) => `${tone}-${tone}`).join(' '));
    return ['-i', spoken, '-af', `atempo=${speed}`];
  }, 'speech.mp3');
  // The file is played faster by the speed, so times are divided by it. If the last word ends at
  // 3.9 and the speed is 2, the duration is 2 seconds.
  facts.duration = (heard.at(-1)!.end + 0.1) / speed;
  facts.word_timestamps = heard.map(({ end, start }, at) => ({
    word: said[at],
    start: start / speed,
    end: end / speed,
  }));
  return [file];
}

/** Pictures, clips, music, speech and sounds, made by ffmpeg after the words that were sent. */
export function install(house: House): void {
  const { app } = house;
  const jobs = new Map<string, Job>();
  /** Jobs by account and idempotency key. */
  const ordered = new Map<string, string>();
  // The account is part of the key, so two accounts can use the same idempotency key without
  // meeting. As a JSON array the two parts cannot run into each other.
  const orderOf = (context: Context, key: string) => JSON.stringify([house.buyer(context), key]);

  const linkTo = (context: Context, path: string) => {
    // Every answer makes fresh links, so asking for a job again renews their hour.
    const expires = Math.ceil(Date.now() / 1000) + linkSeconds;
    return new URL(`/made/${path}?expires=${expires}`, context.req.url).href;
  };
  const told = (context: Context, { ending, told: name }: Kind, id: string) => {
    const { facts, files, status } = jobs.get(id)!;
    const links = files.map((_, index) => linkTo(context, `${id}/${index}.${ending}`));
    // Links are added only to a completed job; otherwise false is spread, which adds nothing.
    return context.json({ data: { id, status, ...facts, ...(status === 'completed' && name(links)) } });
  };

  // Jobs with the same key share these very buffers and facts, so they must not be changed once
  // they are made.
  const worked = new Map<string, Promise<Pick<Job, 'facts' | 'files'>>>();
  /** The same wish gives the same files, and is worked out once; only who acts again may do better at the next try. */
  async function make(kind: Kind, wish: Wish, asset: Asset) {
    const work = async () => {
      const facts: Job['facts'] = {};
      return { files: await kind.make(wish, facts, house.scale, asset), facts };
    };
    // This work is neither looked up nor kept, so each order runs anew.
    if (wish.reference_videos) return work();
    // The video field is left out of the key and the bytes of the asset are hashed instead, so the
    // same file uploaded under two ids is worked on once.
    const { video: _, ...rest } = wish;
    const hash = createHash('sha256').update(JSON.stringify([kind.route, rest]));
    const key = hash.update(asset?.bytes ?? '').digest('hex');
    const known = worked.get(key) ?? work();
    worked.set(key, known);
    // Failed work is forgotten, so that the next order tries again. The caller still gets the
    // rejection from the promise that is returned.
    known.catch(() => worked.delete(key));
    return known;
  }

  for (const kind of kinds) {
    app.post(kind.route, async (context) => {
      const { script, text = script, ...asked } = await context.req.json<Wish & { script?: string; text?: string }>();
      // Kinds that are made of a file need no words; the name of their source stands in as the
      // prompt and gets them past the check below. An empty prompt that was sent is kept, and
      // refused there.
      const wish: Wish = { ...asked, prompt: asked.prompt ?? text ?? kind.of };
      const { asset_id: id = '' } = (asked.video ?? {}) as { asset_id?: string };
      const asset = house.assets.get(id);
      // An unknown asset has no account and so gets the same answer as one of another account.
      if (kind.of === 'video' && asset?.accountId !== house.buyer(context))
        return context.json({ error: { code: 'invalid_parameter', message: 'No such asset' } }, 400);
      if (typeof wish.prompt !== 'string' || !wish.prompt.trim())
        return context.json(
          { error: { code: 'invalid_parameter', param: 'prompt', message: 'A prompt is needed' } },
          400,
        );
      // Only the whole word counts, in any case. Like the checks before it, this comes ahead of
      // the purchase, so a refused order does not reach it.
      if (/\bforbidden\b/i.test(wish.prompt))
        return context.json(
          { error: { code: 'content_policy_violation', param: 'prompt', message: 'This breaks the rules' } },
          400,
        );
      // The job is entered in both maps before its work begins, so it can be asked for by id or by
      // key while it is processing.
      const { id: job, making } = await house.buy(context, kind.usd(wish, asset), () => {
        const job: Job = { accountId: house.buyer(context), status: 'processing', files: [], facts: {} };
        const made = randomUUID().replaceAll('-', '');
        jobs.set(made, job);
        ordered.set(orderOf(context, context.req.header('idempotency-key')!), made);
        // Both outcomes are handled here, so this promise does not reject. Whoever waits for it
        // then reads from the status how it went.
        const work = make(kind, wish, asset).then(
          (done) => void Object.assign(job, done, { status: 'completed' }),
          (failure: unknown) => {
            console.error(failure);
            job.status = 'failed';
          },
        );
        // The promise travels inside an object. Returned bare from an async step it would be
        // awaited there, and kinds marked as later could not answer early.
        return { id: made, making: work };
      });
      if (kind.later) {
        // Kinds made of a file use "id" unless they name a field of their own, and they tell the
        // status too. Those made of words use "video_id".
        const { idField = kind.of ? 'id' : 'video_id' } = kind;
        return context.json({ data: { [idField]: job, ...(kind.of && { status: 'processing' }) } });
      }
      await making;
      return told(context, kind, job);
    });
    app.get(`${kind.route}/by-key/:key`, (context) => {
      const id = ordered.get(orderOf(context, context.req.param('key')));
      return id ? context.json({ data: { id } }) : context.json({ error: { code: 'not_found' } }, 404);
    });
    app.get(`${kind.route}/:id`, (context) => {
      const id = context.req.param('id');
      // A job of another account looks just like one that does not exist.
      if (jobs.get(id)?.accountId !== house.buyer(context)) return context.json({ error: { code: 'not_found' } }, 404);
      return told(context, kind, id);
    });
    /** The same files for networks that block the links, in pieces. */
    app.get(`${kind.route}/:id/files/:index`, (context) => {
      const { id, index } = context.req.param();
      const job = jobs.get(id);
      // An index that is not a number finds no file and ends in the 404 below.
      const bytes = job?.accountId === house.buyer(context) ? job.files[Number(index)] : undefined;
      if (!bytes) return context.json({ error: { code: 'not_found' } }, 404);
      const [, from = '0', to] = /^bytes=(\d+)-(\d*)$/.exec(context.req.header('range') ?? '') ?? [];
      // A piece has at most 50,000 bytes, also when no range was sent. The end in the header is
      // inclusive, hence the + 1. Of 120,000 bytes, "bytes=100000-" gets "bytes
      // 100000-119999/120000".
      const end = Math.min(bytes.length, Number(from) + 50_000, to ? Number(to) + 1 : Infinity);
      const range = `bytes ${from}-${end - 1}/${bytes.length}`;
      return context.body(new Uint8Array(bytes.subarray(Number(from), end)), 206, { 'content-range': range });
    });
  }

  /** Signed links: whoever has one may read, until it expires. A range is answered as one. */
  app.get('/made/:id/:name', (context) => {
    const { id, name } = context.req.param();
    // Parsing stops at the dot, so "0.mp4" means file 0 whatever its ending.
    const bytes = jobs.get(id)?.files[Number.parseInt(name, 10)];
    if (!bytes) return context.notFound();
    if (Number(context.req.query('expires')) * 1000 < Date.now()) return context.body('Expired', 403);
    const from = Number(/^bytes=(\d+)-$/.exec(context.req.header('range') ?? '')?.[1] ?? 0);
    const headers = { 'content-type': 'application/octet-stream' };
    // A range from the very start is answered like no range at all: the whole file with a 200.
    if (!from) return context.body(new Uint8Array(bytes), 200, headers);
    const range = `bytes ${from}-${bytes.length - 1}/${bytes.length}`;
    return context.body(new Uint8Array(bytes.subarray(from)), 206, { ...headers, 'content-range': range });
  });
}
