/*
 * Opens a menu of other media for the selected picture or video and carries out the choice. The
 * film is asked what can be offered, and the button is not drawn until there is an answer. A
 * choice closes the menu, marks the button as busy and starts the replacement; the menu cannot be
 * opened again until that has settled.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useState } from 'react';
import type { ReplaceOptions } from '../../studio/edits/mediaReplace.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { replaceMedia } from './replaceMedia.ts';
import { ReplaceMediaMenu } from './ReplaceMediaMenu.tsx';

interface ReplaceMediaButtonProps {
  selection: DomEditSelection;
  side: 'top' | 'bottom';
  disabled: boolean;
}

/** What takes no longer needs no sign. Milliseconds. */
const QUIET = 400;

/** Chooses another picture or video in the place of the chosen one. */
export function ReplaceMediaButton({ selection, side, disabled }: ReplaceMediaButtonProps) {
  const film = useFilm();
  const [open, setOpen] = useState(false);
  const [options, setOptions] = useState<ReplaceOptions | null>(null);
  // Null when idle, 'quiet' while a replacement runs without a sign, 'shown' once it has lasted
  // long enough for the spinner. Both words make the button busy.
  const [replacing, setReplacing] = useState<'quiet' | 'shown' | null>(null);
  // The cleanup marks the request as late, so an answer for an earlier selection cannot overwrite
  // a newer one. An empty answer changes nothing either.
  useEffect(() => {
    let late = false;
    // Asked again whenever it opens; what was known stays until then.
    void film.replace.options(selection).then((now) => now && !late && setOptions(now));
    return () => {
      late = true;
    };
  }, [film, selection, open]);
  if (!options) return null;

  return (
    <Popover
      aria-label="Replace media"
      side={side}
      align="start"
      className="p-0!"
      open={open}
      onOpenChange={(wanted) => setOpen(wanted && !replacing)}
      trigger={
        <IconButton
          size="tool"
          label="Replace media"
          data-replace-media
          disabled={disabled}
          aria-busy={replacing ? true : undefined}
          aria-disabled={replacing ? true : undefined}
        >
          {replacing === 'shown' ? <SmallSpinner /> : <Icon name="replace" size={15} />}
        </IconButton>
      }
    >
      <ReplaceMediaMenu
        kind={selection.tagName === 'video' ? 'video' : 'image'}
        options={options}
        onChoose={(choice, info) => {
          setOpen(false);
          setReplacing('quiet');
          // A replacement done in 300 ms never shows the spinner; one of 900 ms shows it from 400
          // ms on.
          const timer = setTimeout(() => setReplacing('shown'), QUIET);
          // Runs after success and failure alike. The timer has to be cleared here, or it could
          // fire after the end and leave the button busy for good.
          void replaceMedia(film, selection, choice, info).finally(() => {
            clearTimeout(timer);
            setReplacing(null);
          });
        }}
      />
    </Popover>
  );
}
