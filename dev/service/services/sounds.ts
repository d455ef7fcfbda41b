/*
 * Answers sound searches with tones that ffmpeg makes on the spot, under two web interfaces. A
 * search names its results, `make` turns each name into an mp3 kept in the `sounds` map, and the
 * links in the answer lead to routes that read that map. Since an id comes from the words, the
 * same name gets the same link again.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createHash } from 'node:crypto';
import type { House } from '../house.ts';

/** A sound for any words, loudest at half a second. Of several the second asks for its maker to be named. */
export function install({ app, account }: House): void {
  const sounds = new Map<string, Uint8Array<ArrayBuffer>>();

  async function make(words: string, seconds: number): Promise<string> {
    const id = createHash('sha256').update(words).digest('hex').slice(0, 24);
    // The first two hex digits pick one of 24 pitches, 25 Hz apart, from 200 to 775 Hz. An id that
    // begins with "ff" gives 255 % 24 = 15, so 200 + 15 * 25 = 575 Hz.
    const tone = 200 + (Number.parseInt(id.slice(0, 2), 16) % 24) * 25;
    // The exponent is zero where t mod 2 is 0.5, so an eight-second sound peaks at 0.5, 2.5, 4.5
    // and 6.5 seconds.
    const sound = `aevalsrc='0.9*sin(2*PI*${tone}*t)*exp(-30*abs(mod(t,2)-0.5))':s=44100:d=${seconds}`;
    const { output } = await runFfmpeg(['-f', 'lavfi', '-i', sound, '-f', 'mp3', 'pipe:1']);
    sounds.set(id, new Uint8Array(output));
    return id;
  }

  app.get('/v3/audio/sounds', async (context) => {
    account(context);
    const { limit = '1', query = '', type } = context.req.query();
    if (/\bnothing\b/i.test(query)) return context.json({ data: [] });
    const seconds = type === 'music' ? 8 : 2;
    // A limit of 3 for "rain" gives "rain", "rain 2" and "rain 3", which are different words and
    // so get ids of their own.
    const names = Array.from({ length: Number(limit) }, (_, at) => (at ? `${query} ${at + 1}` : query));
    const data = await Promise.all(
      names.map(async (name, at) => {
        const audio = `/sounds/${await make(name, seconds)}.mp3`;
        const credit = `"${name}" by Ada Holm, licensed under CC BY 4.0.`;
        return {
          ...{ name, ext: '.mp3', duration: seconds, description: name },
          audio_url: new URL(audio, context.req.url).href,
          ...(at === 1 ? { license: 'by', credit, source: 'https://sounds.example/1' } : { license: 'cc0' }),
        };
      }),
    );
    return context.json({ data });
  });
  // The open library: an owl, from two others.
  app.get('/v1/audio/', async (context) => {
    if (!/owl/i.test(context.req.query('q') ?? '')) return context.json({ results: [] });
    await make('owl', 2);
    const owl = (source: string, title: string, more: object) => ({
      ...{ id: source, source, title, duration: 2000, filetype: 'mp3', license: 'cc0', ...more },
      url: new URL(`/open-sounds/${source}`, context.req.url).href,
    });
    const by = { license: 'by', license_version: '4.0', creator: 'Nils Vik' };
    return context.json({ results: [owl('freesound', 'Owl', {}), owl('jamendo', 'Owl at night', by)] });
  });
  // Makes the tone anew, so the link works without an earlier search. The source in the path does
  // not change the sound.
  app.get('/open-sounds/:source', async (context) =>
    context.body(sounds.get(await make('owl', 2))!, 200, { 'content-type': 'audio/mpeg' }),
  );
  app.get('/sounds/:name', (context) => {
    const sound = sounds.get(context.req.param('name').replace('.mp3', ''));
    return sound ? context.body(sound, 200, { 'content-type': 'audio/mpeg' }) : context.notFound();
  });
}
