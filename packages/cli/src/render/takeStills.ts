import { shiftRateLane, sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import type { FilmFacts, FootageClip } from '../page/messages.ts';
import { type SessionRequest, loadPage, openStudio, withFilm } from './filmSession.ts';

/** Stills are counted as films usually are, so that each shows a frame which the film has. */
const rate = { num: 30, den: 1 };

/** Pictures of single moments, as PNG. */
export async function takeStills(
  request: SessionRequest,
  moments: readonly number[],
): Promise<{ seconds: number; picture: Uint8Array }[]> {
  return withFilm(request, async (session) => {
    const stills = [];
    for (const seconds of moments) {
      const page = await loadPage(session, { drawsItself: false });
      const facts = await page.run<FilmFacts>('__vnaCapture.read()');
      const last = Math.max(0, Math.ceil(facts.seconds * rate.num - 1e-4) - 1);
      const frame = Math.min(last, Math.floor(seconds * rate.num + 1e-4));
      const clips = facts.footage.flatMap((clip) => only(clip, frame / rate.num));
      const studio = await openStudio(session, {
        rate,
        facts,
        pages: [page],
        pixels: null,
        clips,
        ahead: frame + 1,
      });
      const { bytes } = await studio.lanes[0]!.capture(frame, (await studio.footage?.at(frame)) ?? []);
      stills.push({ seconds, picture: bytes });
      await studio.close();
    }
    return stills;
  });
}

/** The part of a clip that is seen at one moment: decoding it from its start could take minutes. */
function only(clip: FootageClip, seconds: number): FootageClip[] {
  const passed = Math.max(0, seconds - clip.start);
  if (seconds + 1e-4 < clip.start || seconds + 1e-4 >= clip.end) return [];
  const mediaStart = clip.mediaStart + sourceTimeAt(clip.rate, passed);
  const rest = { ...clip, start: seconds, end: seconds + 1 / rate.num, rate: shiftRateLane(clip.rate, passed) };
  return [{ ...rest, mediaStart: clip.loops ? clip.mediaStart : mediaStart }];
}
