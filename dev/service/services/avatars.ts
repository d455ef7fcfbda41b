/*
 * Offers a fixed set of presenters and lets accounts make their own from an uploaded picture. An
 * own avatar starts as pending_consent and becomes ready once the form on its consent page is
 * sent. Lists, looks and single avatars are all read from the same map, which lasts as long as the
 * installed service. Pictures are drawn on request, so no image files are needed.
 */
import { randomUUID } from 'node:crypto';
import { avatarCost } from '@vantora/studio-contracts/making/prices.data.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { House } from '../house.ts';

/**
 * The place in the list makes the ids: the first is avatar0 with voice00, the second avatar1 with
 * voice01.
 */
const people = ['Mara', 'Oskar', 'Lin', 'Amara', 'Tomás', 'Ida'].map((name, at) => ({
  id: `avatar${at}`,
  name,
  gender: at % 2 ? 'male' : 'female',
  default_voice_id: `voice0${at}`,
  looks_count: 2,
}));
/**
 * Picked by the number in a picture's name, so the order goes with that of the presenters.
 */
const skins = ['#e8b894', '#c98f68', '#f0c8a8', '#7a4a30', '#d8a47c', '#f3d2b8'];

/** Presenters; each has a look for wide films and one for tall ones. */
interface Own {
  id: string;
  accountId: string;
  name: string;
  status: 'pending_consent' | 'ready';
  createdAt: number;
}

export function install({ app, assets, buy, buyer }: House): void {
  const own = new Map<string, Own>();
  // From account and idempotency key to avatar id, so that a client that lost the answer to its
  // order can still ask what came of it.
  const ordered = new Map<string, string>();
  const notFound = { error: { code: 'not_found', message: 'No such avatar' } };

  app.post('/v3/avatars', async (context) => {
    const { file, name } = await context.req.json<{ name: string; file?: { asset_id?: string } }>();
    const accountId = buyer(context);
    // The picture must have been uploaded by the same account; one of another account is refused
    // like a missing one.
    if (assets.get(file?.asset_id ?? '')?.accountId !== accountId)
      return context.json({ error: { code: 'invalid_parameter', message: 'No such asset' } }, 400);
    // The avatar is made inside the callback, so it exists only if buy runs it. Both maps are
    // filled together there, which keeps by-key from naming an avatar that is not in own.
    const id = await buy(context, avatarCost, () => {
      const made = randomUUID().replaceAll('-', '');
      own.set(made, { id: made, accountId, name, status: 'pending_consent', createdAt: Date.now() });
      ordered.set(`${accountId} ${context.req.header('idempotency-key')}`, made);
      return made;
    });
    return context.json({ data: { avatar_group: { id } } });
  });
  app.get('/v3/avatars/by-key/:key', (context) => {
    // The account is part of the key, so two accounts may use the same idempotency key without
    // meeting each other's avatars.
    const id = ordered.get(`${buyer(context)} ${context.req.param('key')}`);
    return id ? context.json({ data: { id } }) : context.json(notFound, 404);
  });
  app.post('/v3/avatars/:id/consent', (context) => {
    const id = context.req.param('id');
    if (own.get(id)?.accountId !== buyer(context)) return context.json(notFound, 404);
    return context.json({ data: { url: new URL(`/consent/${id}`, context.req.url).href } });
  });
  /** The page where the person in the picture agrees. */
  app.get('/consent/:id', (context) =>
    context.html(
      '<form method="post"><p>You are the person in this avatar, and may be copied.</p><button>I agree</button></form>',
    ),
  );
  // Agreeing twice changes nothing, and an unknown id gets the same thanks.
  app.post('/consent/:id', (context) => {
    const avatar = own.get(context.req.param('id'));
    if (avatar) avatar.status = 'ready';
    return context.html('<p>Thank you. You can close this page.</p>');
  });

  app.get('/v3/avatars', (context) => {
    buyer(context);
    // Only "private" gives the caller's own avatars; without it, or with another value, the fixed
    // presenters come back.
    const isOwn = context.req.query('ownership') === 'private';
    const link = (id: string) => new URL(`/avatar-pictures/${id}.png`, context.req.url).href;
    const mine = [...own.values()]
      .filter(({ accountId }) => accountId === buyer(context))
      .map(({ createdAt, id, name }) => ({
        ...{ id, name, created_at: createdAt, looks_count: 2 },
        preview_image_url: link('avatar0'),
      }));
    return context.json({
      data: isOwn ? mine : people.map((one) => ({ ...one, preview_image_url: link(one.id) })),
    });
  });
  app.get('/v3/avatars/looks', (context) => {
    const group = context.req.query('group_id');
    const looks = ['landscape', 'portrait'].map((preferred_orientation) => ({
      ...{ id: `${group}-${preferred_orientation}`, name: preferred_orientation, status: 'completed' },
      ...{ preferred_orientation, supported_api_engines: ['orrery_5'] },
    }));
    // The looks are built from the group's id, such as avatar2-landscape and avatar2-portrait, and
    // given only if the group exists. An unknown group gets an empty list, not a 404.
    return context.json({ data: own.has(group ?? '') || people.some(({ id }) => id === group) ? looks : [] });
  });
  app.get('/v3/avatars/:id', (context) => {
    const avatar = own.get(context.req.param('id'));
    if (avatar?.accountId !== buyer(context)) return context.json(notFound, 404);
    return context.json({ data: { id: avatar.id, name: avatar.name, status: avatar.status } });
  });
  app.get('/avatar-pictures/:name', async (context) => {
    // The first digits in the name choose the color: avatar3.png takes skins[3]. A name without
    // digits counts as 0, and a number past the end falls back to the first color.
    const skin = skins[Number(/\d+/.exec(context.req.param('name'))?.[0] ?? 0)] ?? skins[0];
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="240"><rect width="320" height="240" fill="#d9e2ea"/><path d="M60 240c0-60 40-80 100-80s100 20 100 80z" fill="#2f6f5e"/><ellipse cx="160" cy="100" rx="48" ry="60" fill="${skin}"/></svg>`;
    return context.body(new Uint8Array(await (await openPicture(Buffer.from(svg))).png().toBuffer()), 200, {
      'content-type': 'image/png',
    });
  });
}
