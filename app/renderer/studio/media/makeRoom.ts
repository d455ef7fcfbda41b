import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Film } from '../film.ts';
import { duckNoMore, duckUnder, evenOut, type Bed } from './duckUnderVoice.ts';

/** Lets a sound make room for those voices, or for none, as one step. What keeps it from that is told. Answers whether it is done. */
export async function makeRoom(
  { edits, id }: Film,
  bed: Bed,
  voices: readonly TimelineElement[],
  strength?: number,
): Promise<boolean> {
  return tellingWhyNot(edits, async () => {
    const makes = voices.length > 0;
    const writes = makes ? await duckUnder(id, bed, voices, strength) : duckNoMore(bed);
    const label = makes ? `Duck ${bed.label} under the voice` : `${bed.label} no longer ducks`;
    return 'members' in bed
      ? edits.commitAudioGroup(bed.audioGroup, () => writes, label)
      : edits.onSetElementsAttributeQuiet([{ clip: bed, writes }], label);
  });
}

/** Brings the loud and the soft passages of a clip closer together; done again, anew. */
export const evenOutLevels = ({ edits, id }: Film, clip: TimelineElement): Promise<boolean> =>
  tellingWhyNot(edits, async () =>
    edits.onSetElementsAttributeQuiet([{ clip, writes: await evenOut(id, clip) }], `Even out levels of ${clip.label}`),
  );

async function tellingWhyNot(edits: Film['edits'], work: () => Saved): Promise<boolean> {
  try {
    return (await work()).status === 'saved';
  } catch (failure) {
    edits.onNotice(isRefusal(failure) ? failure.message : 'The sound could not be read.', 'error');
    return false;
  }
}
