/*
 * Serves a made-up catalogue of a thousand moments and the pieces that it shows. Each row is
 * computed from its place number alone, so pages need no storage and come out the same every time.
 * The rows name stills and clips relative to the base address in the answer, and the pieces route
 * draws them. Many rows share one piece, so a clip is encoded once for each piece and its promise
 * is kept.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { momentRoles } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import type { House } from '../house.ts';
import { libraryMoment } from './library.ts';
import { drawPiece, pieceCount, shapeOf } from '../pieces.ts';

const momentCount = 1000;
const roles = Object.keys(momentRoles);
/** Of the five things that pieces show. */
const names = ['A number that climbs', 'Route on a map', 'Two words, one breath', 'First light', 'Side B'];
/** How each of them moves. */
const mechanics = ['counts up', 'draws a line', 'types on', 'drifts', 'spins'];
const places = ['Holm', 'Sund', 'Skerry', 'Vik', 'Nes', 'Fjord', 'Strand'];

/** One moment of the library, as the service writes it. Every seventh is footage. */
function rowOf(place: number) {
  // Places 3, 10, 17 and so on are footage. The others go round the roles except the last in the
  // list, which the modulo leaves out.
  const role = place % 7 === 3 ? 'a-roll' : roles[place % (roles.length - 1)]!;
  const piece = place % pieceCount;
  // The number in the name goes up every 35 places, so place 34 still has 1 and place 35 has 2.
  // Lengths run from 3 to 11 seconds, and forty moments share each day.
  return {
    id: place === 0 ? libraryMoment.id : `m${place}`,
    name: `${names[piece % names.length]}, ${places[place % places.length]} ${1 + Math.floor(place / 35)}`,
    role,
    clip: `pieces/${piece}.webm`,
    still: `pieces/${piece}.webp`,
    ...shapeOf(piece),
    duration_s: 3 + (place % 9),
    mechanic: role === 'a-roll' ? place % 4 === 0 && 'background-removal' : mechanics[piece % mechanics.length],
    rank: place,
    featured: place === 4,
    added: new Date(Date.UTC(2026, 0, 1 + Math.floor(place / 40))).toISOString(),
    ...(role === 'a-roll' && place % 2 && { format_skill: 'camera-3d-captions' }),
    author_handle: 'mara',
    x_url: 'https://x.com/mara/status/1',
    bundle: libraryMoment.bundle,
  };
}

/** A thousand moments in pages. Their pictures and clips are drawn when they are first asked for. */
export function install({ app, account }: House): void {
  const clips = new Map<number, Promise<Buffer>>();

  app.get('/v1/inspirations/moments', (context) => {
    account(context);
    const limit = Math.min(Number(context.req.query('limit') ?? 100), 500);
    const from = Number(context.req.query('token') ?? 0);
    // The token is the place to start from. From 900 with a limit of 500, a hundred rows remain,
    // next becomes 1000 and the token is null. A start beyond the end gives an empty page.
    const moments = Array.from({ length: Math.min(limit, momentCount - from) }, (_, at) => rowOf(from + at));
    const next = from + moments.length;
    return context.json({
      moments,
      base: new URL('/library/', context.req.url).href,
      next_token: next < momentCount ? String(next) : null,
    });
  });

  app.get('/library/pieces/:file', async (context) => {
    const [, number, ending] = /^(\d+)\.(webp|webm)$/.exec(context.req.param('file')) ?? [];
    const piece = Number(number);
    // A name that does not match leaves the ending undefined, so it gets the same 404 as a number
    // that is too high.
    if (!ending || piece >= pieceCount) return context.notFound();
    const headers = { 'access-control-allow-origin': '*', 'cache-control': 'public, max-age=86400' };
    if (ending === 'webp') {
      // Stills are drawn anew for each request; only clips are kept.
      const picture = await sharp(Buffer.from(drawPiece(piece)))
        .webp()
        .toBuffer();
      return context.body(new Uint8Array(picture), 200, { ...headers, 'content-type': 'image/webp' });
    }
    if (!clips.has(piece)) clips.set(piece, makeClip(piece));
    return context.body(new Uint8Array(await clips.get(piece)!), 200, { ...headers, 'content-type': 'video/webm' });
  });
}

/** The picture, coming nearer. Written to a file: only there a clip can say how long it is. */
async function makeClip(piece: number): Promise<Buffer> {
  const { width, height } = shapeOf(piece);
  // Each clip has a folder of its own, so that pieces made at the same time do not overwrite each
  // other's files.
  const folder = await mkdtemp(join(tmpdir(), 'vantora-piece-'));
  const [still, clip] = [join(folder, 'still.png'), join(folder, 'clip.webm')];
  await writeFile(
    still,
    await sharp(Buffer.from(drawPiece(piece)))
      .png()
      .toBuffer(),
  );
  try {
    // One still becomes 72 frames, three seconds at 24 a second, while the zoom grows from 1 to
    // nearly 1.12 around the centre.
    const zoom = `zoompan=z='1+0.12*on/72':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2':d=72:fps=24:s=${width}x${height}`;
    // Its elder brother takes fifteen seconds for these three.
    const encoder = ['-pix_fmt', 'yuv420p', '-c:v', 'libvpx-vp9', '-b:v', '600k'];
    const quickly = ['-deadline', 'realtime', '-cpu-used', '8'];
    await runFfmpeg(['-i', still, '-vf', zoom, ...encoder, ...quickly, clip]);
    // The await matters: without it the folder would be removed while the clip is still being
    // read.
    return await readFile(clip);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
