import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

const priceUsd = 0.5;

/** Videos in other languages, told by their ids alone. Of all languages it does not know "Elvish". */
export function install({ app, buy }: House): void {
  app.post('/v3/video-translations', async (context) => {
    const { output_languages: languages } = await context.req.json<{ output_languages: string[] }>();
    if (languages.includes('Elvish'))
      return context.json({ error: { code: 'invalid_parameter', message: 'Elvish is not known.' } }, 400);
    const ids = await buy(context, priceUsd * languages.length, () => languages.map(() => randomUUID()));
    return context.json({ data: { video_translation_ids: ids } });
  });
}
