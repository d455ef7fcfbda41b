/*
 * Offers buttons that line up the chosen things or even out the gaps between them. A press asks
 * the player for the present rectangles, has `alignBoxes` turn them into one offset each, and
 * commits all offsets in one call. Things, rectangles and offsets are matched by index, so their
 * order must not change on the way.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { alignBoxes, type Alignment } from './alignBoxes.ts';

const ways = [
  ['left', 'Align left edges', 'alignBoxesLeft'],
  ['center', 'Align centres', 'alignBoxesCenter'],
  ['right', 'Align right edges', 'alignBoxesRight'],
  ['top', 'Align top edges', 'alignBoxesTop'],
  ['middle', 'Align middles', 'alignBoxesMiddle'],
  ['bottom', 'Align bottom edges', 'alignBoxesBottom'],
  ['across', 'Equal gaps across', 'spreadAcross'],
  ['down', 'Equal gaps down', 'spreadDown'],
] as const;

/** Brings several things into line with each other, where they are at this moment. */
export function AlignRow() {
  const { player, edits } = useFilm();
  const { selection, others, refused } = useChosen();
  const all = [selection, ...others];

  async function align(to: Alignment, label: string) {
    trackPanelControl('button', label);
    const places = await player.link()?.request(
      'probe',
      all.map(({ handle }) => handle),
    );
    // Without a link there is no answer, and with fewer rectangles than things the indexes would
    // no longer match; either way nothing moves.
    if (!places || places.elements.length < all.length) return;
    const offsets = alignBoxes(
      places.elements.map(({ rect }) => rect),
      to,
    );
    // One call for the whole group; the check above guarantees an offset at every index.
    await edits.handleDomGroupPathOffsetCommit(all.map((of, at) => ({ selection: of, offset: offsets[at]! })));
  }

  return (
    <div role="group" aria-label="Align" className="mb-1 -ml-1.5 flex justify-between">
      {ways.map(([to, label, icon]) => (
        <IconButton
          key={to}
          size="tool"
          label={label}
          blocked={
            refused ?? (all.length < 3 && (to === 'across' || to === 'down') ? 'Choose three things or more' : null)
          }
          onClick={() => void align(to, label)}
        >
          <Icon name={icon} size={16} />
        </IconButton>
      ))}
    </div>
  );
}
