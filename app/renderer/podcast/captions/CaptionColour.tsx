/*
 * Offers the colour of one caption channel as a row of swatches with a color wheel behind the last
 * button. The choice itself lives with the parent: it goes up through `onPick` and comes back as
 * `picked`. A swatch reports at once, whereas a turn of the wheel is held in `turned`, shown
 * straight away and reported only after it has rested. On both ways the look's own colour goes up
 * as undefined, so that it never counts as a pick.
 */
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { speakerCaptionColors } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import { useEffect, useState } from 'react';

interface CaptionColourProps {
  channel: 'text' | 'highlight';
  /** The look's own. */
  own: string;
  /** What goes over it. */
  picked: string | undefined;
  brand: readonly string[];
  /** Nothing: the look's own again. */
  onPick: (colour: string | undefined) => void;
}

const labels = { text: 'Text color', highlight: 'Highlight color' };
/** Every pick writes the episode's captions anew: the wheel's counts once it rests. Milliseconds. */
const REST = 500;

export function CaptionColour({ brand, channel, onPick, own, picked }: CaptionColourProps) {
  const [isOpen, setOpen] = useState(false);
  const [turned, setTurned] = useState<string>();
  const plain = own.toLowerCase();
  // A turn still waiting goes before the pick, and the pick before the look's own. Lower case is
  // needed because the swatches are compared with it as texts.
  const shown = (turned ?? picked ?? plain).toLowerCase();
  const usual = ['#ffffff', ...Object.values(speakerCaptionColors)];
  // The Set keeps the first of equal colours, so the look's own leads, then the brand's, then the
  // usual ones. With own '#FFFFFF' and brand ['#FF0000'] the row begins '#ffffff', '#ff0000', and
  // the usual white falls away. A long brand list pushes the usual colours past the ninth place
  // and out.
  const swatches = [...new Set([plain, ...[...brand, ...usual].map((colour) => colour.toLowerCase())])].slice(0, 9);
  const isOther = !swatches.includes(shown);
  const pick = (colour: string) => onPick(colour === plain ? undefined : colour);
  // Each new turn clears the timer of the one before, so a drag over many colours ends in one
  // pick. Clearing `turned` afterwards lets `picked` decide again.
  useEffect(() => {
    if (turned === undefined) return undefined;
    const timer = setTimeout(() => {
      pick(turned.toLowerCase());
      setTurned(undefined);
    }, REST);
    return () => clearTimeout(timer);
    // Only a turn of the wheel begins the wait again.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [turned]);
  return (
    <div data-caption-control={channel} className="mt-3">
      <b className="font-strong">{labels[channel]}</b>
      <div role="group" aria-label={labels[channel]} className="mt-2 flex flex-wrap gap-2.5 pl-[3px] narrow:gap-1.5">
        {swatches.map((colour) => (
          <button
            key={colour}
            type="button"
            data-swatch={colour}
            aria-label={colour}
            aria-pressed={colour === shown}
            onClick={() => pick(colour)}
            className="size-5 rounded-full inset-ring inset-ring-line-control ring-offset-[2.5px] ring-offset-ground aria-pressed:ring-2 aria-pressed:ring-ink"
            style={{ background: colour }}
          />
        ))}
        <button
          type="button"
          aria-label="Any color"
          title="Any color"
          aria-expanded={isOpen}
          aria-pressed={isOther}
          onClick={() => setOpen(!isOpen)}
          className="grid size-5 place-items-center rounded-full bg-sunk text-ink-2 ring-offset-[2.5px] ring-offset-ground hover:text-ink aria-pressed:ring-2 aria-pressed:ring-ink"
          style={isOther ? { background: shown } : undefined}
        >
          {!isOther && <Icon name="plus" size={12} />}
        </button>
      </div>
      {isOpen && (
        <div className="mt-3">
          <ColorWheel color={shown} onChange={setTurned} />
        </div>
      )}
      <p className="mt-1.5 text-ink-3">
        {picked ? `${picked}${isOther ? ', from the color wheel' : ''}.` : `The style's own, ${plain}.`}
      </p>
    </div>
  );
}
