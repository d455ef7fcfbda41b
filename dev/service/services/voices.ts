/*
 * Serves a fixed catalogue of voices in pages, a spoken sample for each, and clones that belong to
 * the account that bought them. A clone is made in the callback of `house.buy`, kept in `clones`,
 * and also filed in `ordered` under its account and idempotency key, so that a client can find it
 * by that key. Asking for a single clone moves it on from pending to active.
 */
import type { Context } from 'hono';
import { randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { speak } from '../../speech/speak.ts';
import type { House } from '../house.ts';

interface Clone {
  voice_id: string;
  name: string;
  mode: 'instant';
  status: 'PENDING' | 'ACTIVE' | 'FAILED';
  language: string | null;
  failure_reason?: string;
  created_at: number;
}

const languages = ['English', 'Norwegian', 'German', 'Spanish', 'French'];
const names = ['Ada', 'Birk', 'Cleo', 'Dag', 'Eline', 'Finn', 'Greta', 'Hugo', 'Ines', 'Jon'];
/**
 * Five languages by ten names make 50 voices. The id joins both places: "voice23" is language 2
 * and name 3, "Dag (German)", and male because 3 is odd.
 */
const library = languages.flatMap((language, at) =>
  names.map((name, place) => ({
    voice_id: `voice${at}${place}`,
    name: `${name} (${language})`,
    language,
    gender: place % 2 ? 'male' : 'female',
  })),
);
const pageSize = 20;

/** Voices of the catalogue, and those that are made after recordings. A recording named "unclear" gives none. */
export function install(house: House): void {
  const { app } = house;
  const clones = new Map<string, Clone & { accountId: string }>();
  const ordered = new Map<string, string>();
  const notFound = (context: Context) =>
    context.json({ error: { code: 'voice_not_found', message: 'Voice not found' } }, 404);
  // Copies a clone without its `accountId`, which is for checks in here and not for answers.
  const told = ({ accountId: _, ...clone }: Clone & { accountId: string }) => clone;

  app.get('/v3/voices', (context) => {
    house.buyer(context);
    const from = Number(context.req.query('token') ?? 0);
    // The token is the index of the next voice. Of the 50, token 20 gives voices 20 to 39 and "40"
    // as the next; token 40 gives the last ten and no next one.
    const next = from + pageSize < library.length ? String(from + pageSize) : undefined;
    const data = library.slice(from, from + pageSize).map((voice) => ({
      ...voice,
      preview_audio_url: new URL(`/voice-samples/${voice.voice_id}.wav`, context.req.url).href,
    }));
    return context.json({ data, has_more: next !== undefined, next_token: next });
  });
  app.get('/voice-samples/:name', async (context) => {
    const folder = await mkdtemp(join(tmpdir(), 'vantora-voice-'));
    try {
      await speak(join(folder, 'sample.wav'), '1-3');
      return context.body(new Uint8Array(await readFile(join(folder, 'sample.wav'))), 200, {
        'content-type': 'audio/wav',
      });
    } finally {
      // The bytes are already in memory by now, so the folder can go before the answer is sent. It
      // goes as well when speaking fails.
      await rm(folder, { recursive: true, force: true });
    }
  });
  app.get('/v3/models/audio/voices', (context) => {
    const buyer = house.buyer(context);
    const isOwn = context.req.query('type') === 'private';
    const own = [...clones.values()].filter(({ accountId }) => accountId === buyer).map(told);
    return context.json({
      data: isOwn ? own : [{ voice_id: 'stock1', name: 'Harbour', mode: 'instant', status: 'ACTIVE' }],
    });
  });
  app.post('/v3/models/audio/voices', async (context) => {
    const {
      audio,
      language = null,
      name,
    } = await context.req.json<{ audio?: object[]; name?: string; language?: string }>();
    // At least one recording and a name are needed. The recordings are only counted, and what
    // comes of them depends on the name.
    if (!audio?.length || !name) return context.json({ error: { code: 'invalid_parameter', param: 'audio' } }, 400);
    const voice_id = await house.buy(context, 0.5, () => {
      const made = randomUUID().replaceAll('-', '');
      const isUnclear = /unclear/i.test(name);
      const status = isUnclear ? 'FAILED' : 'PENDING';
      const accountId = house.buyer(context);
      const failure = isUnclear && { failure_reason: 'several people speak' };
      const created_at = Date.now();
      clones.set(made, { voice_id: made, name, language, mode: 'instant', status, created_at, accountId, ...failure });
      // The pair is written as JSON so that account and key cannot run into each other. Without
      // the header the key becomes null, which no path of the by-key route matches, as that one
      // holds a string.
      ordered.set(JSON.stringify([accountId, context.req.header('idempotency-key')]), made);
      return made;
    });
    return context.json({ data: { voice_id } });
  });
  app.get('/v3/models/audio/voices/by-key/:key', (context) => {
    const voice_id = ordered.get(JSON.stringify([house.buyer(context), context.req.param('key')]));
    return voice_id ? context.json({ data: { voice_id } }) : notFound(context);
  });
  app.delete('/v3/models/audio/voices/:id', (context) => {
    const id = context.req.param('id');
    // A clone of somebody else gets the same answer as one that does not exist.
    if (clones.get(id)?.accountId !== house.buyer(context)) return notFound(context);
    clones.delete(id);
    return context.json({ data: { voice_id: id } });
  });
  app.get('/v3/models/audio/voices/:id', (context) => {
    const clone = clones.get(context.req.param('id'));
    if (clone?.accountId !== house.buyer(context)) return notFound(context);
    // The copy is taken before the status changes, so the first look shows PENDING and the next
    // one ACTIVE. FAILED stays as it is, and listing the clones does not move them on.
    const answer = told(clone);
    if (clone.status === 'PENDING') clone.status = 'ACTIVE';
    return context.json({ data: answer });
  });
}
