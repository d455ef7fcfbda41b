import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { House } from '../house.ts';

const people = ['Mara', 'Oskar', 'Lin', 'Amara', 'Tomás', 'Ida'].map((name, at) => ({
  id: `avatar${at}`,
  name,
  gender: at % 2 ? 'male' : 'female',
  default_voice_id: `voice0${at}`,
  looks_count: 2,
}));
const skins = ['#e8b894', '#c98f68', '#f0c8a8', '#7a4a30', '#d8a47c', '#f3d2b8'];

/** Presenters; each has a look for wide films and one for tall ones. */
export function install({ app, buyer }: House): void {
  app.get('/v3/avatars', (context) => {
    buyer(context);
    const isOwn = context.req.query('ownership') === 'private';
    const link = (id: string) => new URL(`/avatar-pictures/${id}.png`, context.req.url).href;
    return context.json({ data: isOwn ? [] : people.map((one) => ({ ...one, preview_image_url: link(one.id) })) });
  });
  app.get('/v3/avatars/looks', (context) => {
    const group = context.req.query('group_id');
    const looks = ['landscape', 'portrait'].map((preferred_orientation) => ({
      ...{ id: `${group}-${preferred_orientation}`, name: preferred_orientation, status: 'completed' },
      ...{ preferred_orientation, supported_api_engines: ['orrery_5'] },
    }));
    return context.json({ data: people.some(({ id }) => id === group) ? looks : [] });
  });
  app.get('/avatar-pictures/:name', async (context) => {
    const skin = skins[Number(/\d+/.exec(context.req.param('name'))?.[0] ?? 0)] ?? skins[0];
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="240"><rect width="320" height="240" fill="#d9e2ea"/><path d="M60 240c0-60 40-80 100-80s100 20 100 80z" fill="#2f6f5e"/><ellipse cx="160" cy="100" rx="48" ry="60" fill="${skin}"/></svg>`;
    return context.body(new Uint8Array(await (await openPicture(Buffer.from(svg))).png().toBuffer()), 200, {
      'content-type': 'image/png',
    });
  });
}
