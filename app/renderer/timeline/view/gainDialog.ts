/*
 * Opens the gain dialog by putting clip keys into a small store, or gives a notice saying why it
 * stays closed.
 */
import { create } from 'zustand';
import { keyOf } from '../../studio/clipKey.ts';
import { chosenClips } from '../../studio/edits/clipSteps.ts';
import type { Film } from '../../studio/film.ts';
import { isHeard } from '../../studio/tracks/clipKind.ts';
import { clipMeant } from '../clipKeys.ts';

/** Keys of the clips whose gain is asked for; empty while the dialog is closed. */
export const useGainDialog = create<{ keys: readonly string[] }>(() => ({ keys: [] }));

export function openGain({ edits }: Pick<Film, 'edits'>): void {
  const chosen = chosenClips();
  // With nothing chosen, the clip from clipMeant stands in; flat() turns one clip or none into a
  // list. Silent and locked clips drop out.
  const clips = (chosen.length > 0 ? chosen : [clipMeant() ?? []].flat()).filter(
    (clip) => isHeard(clip) && !clip.timelineLocked,
  );
  const refused = edits.timelineBlockReason();
  if (refused !== null) edits.onNotice(refused);
  else if (clips.length === 0) edits.onNotice('Choose a clip with sound to change its gain.');
  else useGainDialog.setState({ keys: clips.map(keyOf) });
}
