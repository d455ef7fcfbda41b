import { type Face, type LookAt, samePerson, similarity } from '@vantora/footage/faces/face.ts';
import { overlapSeconds } from '@vantora/studio-contracts/making/clipChain.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface Measured {
  /** Its height, of the frame's. */
  face: number | null;
  likeness: number | null;
}

/** A smaller face loses its likeness from piece to piece. */
const leastFace = 0.12;
const leastLikeness = samePerson;
const lookMs = 20_000;
/** Looks before the moment that the next piece goes on from. */
const before: readonly Seconds[] = [0, 0.2, 0.4];

/** Whether the people of a long clip still look like their photos, piece by piece. It never stops the clip. */
export function watchLikeness(lookAt: LookAt, photos: readonly string[], signal: AbortSignal) {
  const look = async (file: string, at: Seconds) => lookAt(file, at, AbortSignal.any([signal, timeLimit(lookMs)]));
  const measured: Measured[] = [];
  let [restarts, isLost] = [0, false];
  let failure: string | undefined;
  const note = (error: unknown) => {
    signal.throwIfAborted();
    failure = error instanceof Error ? error.message : String(error);
  };

  const ready = (async () => {
    const faces: Face[] = [];
    for (const photo of photos) faces.push(...((await look(photo, 0))?.faces ?? []));
    return faces;
  })().catch((error: unknown): Face[] => {
    note(error);
    return [];
  });
  ready.catch(() => {}); // told to whoever measures

  return {
    async measure(file: string, seconds: Seconds): Promise<void> {
      isLost = false;
      const known = await ready;
      if (!known.length) return;
      const end = Math.max(0.2, seconds - overlapSeconds);
      const best: Measured = { face: null, likeness: null };
      try {
        for (const at of before) {
          const seen = await look(file, Math.max(0, end - at));
          for (const { embedding, h } of seen?.faces ?? []) {
            best.face = Math.max(best.face ?? 0, h / seen!.size.height);
            const alike = known.map((face) => similarity(face.embedding, embedding));
            best.likeness = Math.max(best.likeness ?? -1, ...alike);
          }
        }
      } catch (error) {
        return note(error);
      }
      measured.push(best);
      isLost =
        (best.face !== null && best.face < leastFace) || (best.likeness !== null && best.likeness < leastLikeness);
    },

    /** Whether the next piece shall begin with the photos again. */
    resetNext(): boolean {
      const isReset = isLost;
      isLost = false;
      if (isReset) restarts++;
      return isReset;
    },

    /** Sentences for whoever has asked for the clip. */
    report(): string {
      const small = measured.filter(({ face }) => face !== null && face < leastFace).length;
      return [
        small &&
          `The face was under ${leastFace * 100}% of the frame in ${small} piece(s), where Tessel 1 loses the likeness. Frame the person closer for a steadier likeness.`,
        restarts && `${restarts} piece(s) started again from the photos to restore the likeness.`,
        failure !== undefined && `The likeness check failed on a piece (${failure}); that piece wasn't checked.`,
      ]
        .filter(Boolean)
        .join(' ');
    },
  };
}
