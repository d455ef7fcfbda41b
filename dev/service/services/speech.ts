/*
 * Takes recordings, by upload or inside the request, and answers with the words that `hear` finds
 * in them. An upload is kept in the house's `assets` under a new id, which a later transcription
 * may name instead of sending the bytes. A transcription listens, filters by model, prices by
 * length and builds its answer in the callback given to `house.buy`; `segmentsOf` groups the words
 * by speaker and pause.
 */
import { randomUUID } from 'node:crypto';
import { hear } from '../../speech/hear.ts';
import { spelled, type ToneWord } from '../../speech/speak.ts';
import type { House } from '../house.ts';

/** It writes down what is dictated, and knows the first speaker's language alone. */
const ownModel = 'zentrik-hark-1';
const usdPerMinute = 0.01;
/** A pause that ends a segment. */
const breakSeconds = 0.5;

interface Order {
  model?: string;
  audio?: { type: string; data?: string; asset_id?: string };
  diarize?: boolean;
  word_timestamps?: boolean;
}

/** Writes down what recordings say. It really listens, to those that speak in tones (`dev/speech`). */
export function install(house: House): void {
  const { assets } = house;
  house.app.post('/v3/assets', async (context) => {
    const accountId = house.account(context).id;
    const id = randomUUID();
    assets.set(id, { accountId, bytes: new Uint8Array(await context.req.arrayBuffer()), seconds: 0 });
    return context.json({ data: { asset_id: id } });
  });

  house.app.post('/v3/audio/transcriptions', async (context) => {
    const { audio, diarize = true, model = 'scribe-v2', word_timestamps = true } = await context.req.json<Order>();
    const refuse = (code: string, message: string) => context.json({ error: { code, message } }, 400);
    house.account(context);
    // Bytes in the request win over an asset id. A missing `audio` and an unknown id both end as
    // undefined and are refused below.
    const sound = audio?.data ? Buffer.from(audio.data, 'base64') : assets.get(audio?.asset_id ?? '')?.bytes;
    if (!sound) return refuse('bad_request', 'There is no sound.');
    const all = await hear(sound).catch(() => undefined);
    if (!all) return refuse('bad_audio', 'The sound could not be read.');
    const heard = model === ownModel ? all.filter(({ speaker }) => speaker === 0) : all;
    // Time runs to the end of the last word that was kept, not of the recording. Speech that ends
    // at 30 seconds costs 0.01 * 30 / 60 = 0.005 dollars, and silence costs nothing.
    const seconds = heard.at(-1)?.end ?? 0;
    const answer = await house.buy(context, (usdPerMinute * seconds) / 60, () => ({
      model,
      language: heard.length ? 'en' : null,
      duration_seconds: seconds,
      text: heard.map(({ word }) => spelled(word)).join(' '),
      ...(word_timestamps && { segments: segmentsOf(heard, diarize) }),
    }));
    return context.json({ data: answer });
  });
}

/** The service knows no people, only voices: the first that is heard is "speaker_0". */
function segmentsOf(heard: ToneWord[], diarize: boolean) {
  // A Set keeps the order of first hearing, so a recording opened by speaker 1 calls that voice
  // "speaker_0".
  const voices = [...new Set(heard.map(({ speaker }) => speaker))];
  const segments: ToneWord[][] = [];
  for (const tone of heard) {
    const last = segments.at(-1)?.at(-1);
    // After a word that ends at 1.3, the same voice at 1.4 stays in the segment, while a start at
    // 1.9 or another voice opens a new one. The first word finds no `last` and so opens the first
    // segment.
    if (last?.speaker === tone.speaker && tone.start - last.end < breakSeconds) segments.at(-1)!.push(tone);
    else segments.push([tone]);
  }
  return segments.map((tones) => ({
    text: tones.map(({ word }) => spelled(word)).join(' '),
    words: tones.map(({ word, speaker, start, end }) => ({
      word: spelled(word),
      start,
      end,
      ...(diarize && { speaker: `speaker_${voices.indexOf(speaker)}` }),
    })),
  }));
}
