/*
 * Checks a media file before it is used and returns what `probe` finds in a recording. Pictures
 * are only opened to see that they can be read, and give nothing back. A `Refusal` carries a
 * sentence for the person; an undefined result means that there is nothing to tell.
 */
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe, type MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { basename } from 'node:path';

/** What a recording holds; nothing for other files, and where it cannot be found out. Refuses what will never play. */
export async function checkMedia(file: string, signal?: AbortSignal): Promise<MediaFacts | undefined> {
  const kind = kindOf(file);
  const name = basename(file);
  const refuseBroken = (cause: unknown): never => {
    throw new Refusal(`${name} can't be read. It may be damaged, or not finished copying.`, { cause });
  };
  if (/\.(?:jpe?g|png|webp|gif|avif)$/i.test(file))
    await (await openPicture(file, { limitInputPixels: false })).metadata().catch(refuseBroken);
  if (kind !== 'video' && kind !== 'audio') return undefined;
  let facts: MediaFacts;
  try {
    facts = await probe(file, signal);
  } catch (cause) {
    // Comes first, so that a stopped check is not taken for a damaged file.
    signal?.throwIfAborted();
    // These failures say nothing certain about the file, so it is not refused.
    if (!(cause instanceof MediaFailure) || cause.reason === 'missing' || cause.reason === 'silent') return undefined;
    return refuseBroken(cause);
  }
  // A width of 0 counts as no picture too.
  if (kind === 'video' && !facts.video?.width) throw new Refusal(`${name} has no picture in it.`);
  if (kind === 'audio' && !facts.audio) throw new Refusal(`${name} has no sound in it.`);
  return facts;
}
