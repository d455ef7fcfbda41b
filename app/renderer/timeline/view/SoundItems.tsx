/*
 * Builds the entries about sound in a clip's menu: the gain dialog, a beat at the playhead, and
 * making room for a voice. The last two appear only where the clip has beats, or is audio with a
 * voice over it or with ducking already on. A refusal or a locked clip keeps the entries from
 * being used.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Film } from '../../studio/film.ts';
import { carveOf, voicesOver } from '../../studio/media/duckUnderVoice.ts';
import { beatsOf, changedBeats } from '../../studio/media/clipBeats.ts';
import { makeRoom } from '../../studio/media/makeRoom.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { openGain } from './gainDialog.ts';

/** How loud a clip is, and whether it makes room for who speaks over it. */
export function SoundItems({ clip, refused }: { clip: TimelineElement; refused: string | null }) {
  const keyLabel = useKeyLabel();
  const film = useFilm();
  const elements = useStudio((studio) => studio.elements);
  // Ducking that is on keeps its entry even when no voice is left over the clip, or it could not
  // be turned off here.
  const { isOn } = carveOf(clip);
  const isFixed = refused !== null || clip.timelineLocked === true;
  // Read once for each render and not followed, so the entry acts on the time at which the menu
  // was last drawn.
  const now = film.player.playhead.time();
  // The end is not part of the clip: one that starts at 2 s and lasts 3 s holds 2 but not 5.
  const isInside = now >= clip.start && now < clip.start + clip.duration;
  // False outside the clip, which disables the entry. Otherwise the click writes the very value
  // that was worked out here.
  const changedBeat = isInside && changedBeats(film.id, clip, { to: now });
  return (
    <>
      <MenuItem
        shortcut={keyLabel('audioGain')}
        blocked={refused}
        disabled={clip.timelineLocked}
        onClick={() => openGain(film)}
      >
        Audio Gain…
      </MenuItem>
      {beatsOf(film.id, clip).length > 0 && (
        <MenuItem
          blocked={refused}
          disabled={clip.timelineLocked || !changedBeat}
          onClick={() =>
            changedBeat && film.edits.onSetElementAttributeQuiet(clip, names.beats, changedBeat.value, 'Add a beat')
          }
        >
          Add a beat at the playhead
        </MenuItem>
      )}
      {clip.tag === 'audio' && (isOn || voicesOver(clip, elements).length > 0) && (
        <MenuItem
          role="menuitemcheckbox"
          aria-checked={isOn}
          shortcut={isOn ? '✓' : undefined}
          disabled={isFixed}
          onClick={() => void toggleDuck(film, clip)}
        >
          Duck under voice
        </MenuItem>
      )}
    </>
  );
}

/**
 * Reads the clips from the store at the click. An empty list of voices is what is passed to
 * makeRoom when ducking is to end.
 */
async function toggleDuck(film: Film, clip: TimelineElement) {
  const { isOn } = carveOf(clip);
  const voices = isOn ? [] : voicesOver(clip, useStudio.getState().elements);
  // Said only if makeRoom resolves to something truthy. isOn is still the state from before the
  // change, so true means that ducking has just been turned off.
  if (await makeRoom(film, clip, voices))
    film.edits.onNotice(isOn ? `“${clip.label}” keeps its level.` : `“${clip.label}” makes room for the voice.`);
}
