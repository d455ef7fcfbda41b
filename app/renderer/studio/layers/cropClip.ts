import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../clipKey.ts';
import type { Film } from '../film.ts';
import { useStudio } from '../store/studioStore.ts';
import { elementOfClip } from './selectElement.ts';
import { stageAsks } from './stageAsks.ts';

/** Takes the person to a clip's picture, ready to be cropped. */
export async function cropClip({ player, edits }: Pick<Film, 'player' | 'edits'>, clip: TimelineElement) {
  const [time, { elements, selectOnStage }] = [player.playhead.time(), useStudio.getState()];
  if (time < clip.start || time >= clip.start + clip.duration) player.seek(clip.start + clip.duration / 2);
  const link = player.link();
  const found = link && (await elementOfClip(link, clip, elements));
  if (!found) return edits.onNotice(`“${clip.label}” is not in the picture any more.`);
  selectOnStage(found.selection, keyOf(clip));
  // The stage answers for what it shows as chosen.
  await new Promise((next) => requestAnimationFrame(next));
  stageAsks.tell('crop');
}
