import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useState } from 'react';
import { kindWords } from '../../making/asks.ts';
import { useCreationKinds } from '../../making/creationHistory.ts';
import { wordsDraft } from '../../making/wordsDraft.ts';
import { WordsPopover } from '../../making/WordsPopover.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useShownFile } from '../useShownFile.ts';
import { makeInPlace } from './remakes.ts';

interface RemakeButtonProps {
  selection: DomEditSelection;
  side: 'top' | 'bottom';
  disabled: boolean;
}

/** Videos of this length can guide the movement of a new one. Seconds. */
const GUIDES = { least: 2, most: 15 };

/** Has another picture or video made from words, in the place of the chosen one. Not there where nothing can be made. */
export function RemakeButton({ selection, side, disabled }: RemakeButtonProps) {
  const film = useFilm();
  const kinds = useCreationKinds();
  const shown = useShownFile(selection);
  const seconds = useStudio(
    ({ elements }) => elements.find(({ vnaId }) => vnaId && vnaId === selection.vnaId)?.sourceDuration,
  );
  const [open, setOpen] = useState(false);
  if (!shown || !kinds.includes(shown.kind)) return null;
  const { kind, path } = shown;
  const { noun } = kindWords[kind];
  const isGuide = kind === 'video' && seconds !== undefined && seconds >= GUIDES.least && seconds <= GUIDES.most;

  function change(wanted: boolean) {
    const { choose, store } = wordsDraft(film.path);
    const { image, video } = store.getState().asks;
    const shape = { aspect_ratio: shapeOf(selection) };
    // A picture is what the new one follows, until the person takes it out; what is made for another place does not.
    const references = wanted ? [path] : [];
    choose(kind === 'image' ? { ...image, ...shape, references } : { ...video, ...shape, reference_videos: undefined });
    setOpen(wanted);
  }
  return (
    <WordsPopover
      open={open}
      onOpenChange={change}
      side={side}
      align="start"
      aria-label={`Make another ${noun}`}
      width="w-[480px]"
      trigger={
        <IconButton size="tool" label={`Make another ${noun}`} data-remake disabled={disabled}>
          <Icon name="remix" size={15} />
        </IconButton>
      }
      bar={{
        project: film,
        ...(isGuide && { guide: path }),
        label: `Make another ${noun} for ${selection.label}`,
        onMake: async (ask, id) =>
          ask.kind === kind
            ? makeInPlace(film.path, ask, id, { selection, shown: path })
            : { words: `Only a ${noun} can take the place of this one.` },
        onClose: () => setOpen(false),
      }}
    />
  );
}

/** The nearest to its place that can be made. */
function shapeOf({ boundingBox: { width, height } }: DomEditSelection): string {
  const ratio = width / height;
  return ratio < 0.75 ? '9:16' : ratio < 1.33 ? '1:1' : '16:9';
}
