import type { PlanShot } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { hair, isSameFraming, lengthOf, type PlannedShot } from './shots.ts';

/** A shorter stretch without its close-up is not seen as a change of camera. */
const faceGap: Seconds = 0.5;

/** What planned shots are for, in the words of the plan. */
const causes: Record<string, string> = { speaks: 'speaker change' };

/** What the episode shows in the end: everybody, where a close-up has lost its face. */
export function shotsWithCauses(
  planned: readonly PlannedShot[],
  pieces: readonly { camera: string; start: Seconds; duration: Seconds }[],
  wide: string | null,
): PlanShot[] {
  const shots: PlanShot[] = [];
  const add = (shot: PlanShot) => {
    const last = shots.at(-1);
    if (lengthOf(shot) < hair) return;
    if (last && isSameFraming(last, shot)) last.end = shot.end;
    else shots.push(shot);
  };
  for (const { why, ...shot } of planned) {
    const cause = causes[why] ?? why;
    if (wide === null || shot.camera === wide) {
      add({ ...shot, cause });
      continue;
    }
    const away = { camera: wide, seat: null, zoom: 1, cause: 'face out of frame' };
    const own = pieces
      .filter(({ camera, duration, start }) => {
        return camera === shot.camera && start < shot.end - hair && start + duration > shot.start + hair;
      })
      .toSorted((a, b) => a.start - b.start);
    let [at, wasAway] = [shot.start, false];
    for (const piece of own) {
      if (piece.start - at >= faceGap) {
        add({ ...away, start: at, end: piece.start });
        [at, wasAway] = [piece.start, true];
      }
      const end = Math.min(shot.end, piece.start + piece.duration);
      add({ ...shot, start: at, end, cause: wasAway ? 'face back in frame' : cause });
      at = end;
    }
    const last = shots.at(-1);
    if (shot.end - at >= faceGap || !last) add({ ...away, start: at, end: shot.end });
    else last.end = shot.end;
  }
  return shots.map((shot) => ({ ...shot, start: rounded(shot.start), end: rounded(shot.end) }));
}

const rounded = (time: Seconds) => Math.round(time * 1000) / 1000;
