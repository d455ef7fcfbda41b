/*
 * Draws the ways to answer by pressing: a list or picture grid of options, and the buttons that
 * approve or refuse something. Neither keeps the answer; each reports the pressed label through
 * `onChoose` and leaves it to the caller whether that chooses, clears or sends. The label is also
 * the identity of an option, so labels within one item have to differ.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { use, useRef } from 'react';
import { ChatPlaceContext } from '../../composer/prompt/ReplyContext.ts';

/**
 * Shared with the button for an answer in one's own words, so that it looks like one more row of
 * the list.
 */
export const optionLook =
  '-mx-1.5 flex items-start gap-2 rounded-control px-1.5 py-1.5 text-left -outline-offset-2 transition-colors hover:bg-hover active:bg-press aria-pressed:bg-chosen';

interface QuestionOptionsProps {
  item: Pick<QuestionItem, 'options' | 'question'>;
  /**
   * Full labels, including any ending in brackets that is drawn apart from the name.
   */
  chosen: readonly string[];
  onChoose: (label: string) => void;
}

/** The choices of an item: pictures where all have one, else numbered rows. */
export function QuestionOptions({ chosen, item: { options, question }, onChoose }: QuestionOptionsProps) {
  const place = use(ChatPlaceContext);
  const roving = useRoving<HTMLDivElement>('grid');
  // One option without a picture turns the whole list back into rows. The place is needed too, as
  // it gives the address that a picture is loaded from.
  const hasPictures = place !== null && options.every(({ picture }) => picture);
  // Stands after the hooks, which must run in the same order on each drawing.
  if (options.length === 0) return null;
  return (
    <div
      {...roving}
      role="group"
      aria-label={question}
      className={hasPictures ? 'grid grid-cols-2 gap-2 py-1' : 'flex flex-col gap-px'}
    >
      {options.map(({ description, label, picture, recommended }, index) => {
        const isChosen = chosen.includes(label);
        // Agents write "Warm (Recommended)".
        const [, name = label, written] = /^(.+?)\s*\(([^()]{1,24})\)$/.exec(label) ?? [];
        // "Warm (Recommended)" is drawn as the name Warm with the tag Recommended, but `onChoose`
        // still gets the whole label. The flag wins over the written ending, so an option that has
        // both shows one tag. An ending longer than 24 characters stays part of the name.
        const tag = recommended ? 'Recommended' : written;
        return (
          <button
            key={label}
            type="button"
            data-rove
            data-option
            aria-pressed={isChosen}
            title={hasPictures ? description : undefined}
            onClick={() => onChoose(label)}
            className={hasPictures ? 'flex min-w-0 flex-col gap-1 rounded-[8px] text-left text-tool' : optionLook}
          >
            {hasPictures ? (
              <PictureTile src={place.fileAddress(picture!)} chosen={isChosen} className="aspect-16/10 w-full" />
            ) : (
              <span
                aria-hidden
                className="figures mt-px grid size-[18px] flex-none place-items-center rounded-[5px] bg-chosen text-micro text-ink-2"
              >
                {isChosen ? <Icon name="check" size={12} /> : index + 1}
              </span>
            )}
            <span className="min-w-0 break-words">
              <span className="font-medium">{name}</span> {tag && <span className="text-tool text-ink-3">{tag}</span>}
              {description && !hasPictures && <span className="block text-tool text-ink-3">{description}</span>}
            </span>
          </button>
        );
      })}
    </div>
  );
}

/** Yes or no to something that is done, made or paid for at once. */
export function ApprovalButtons({ item, onChoose }: { item: QuestionItem; onChoose: (label: string) => void }) {
  const { compact, makes, note, options } = item;
  // The label that the pointer went down on. A click counts only if it began on the same button of
  // this card, and the second click of a double click, with a count of 2, is ignored. It is a ref
  // because nothing drawn depends on it.
  const pressed = useRef<string>(undefined);
  // Where something is made the options are drawn in reverse, on a copy, so the item's own order
  // stays as it was.
  return (
    <>
      {note && <p className="text-tool text-ink-2">{note}</p>}
      <div className="flex flex-wrap justify-end gap-1.5">
        {(makes ? options.toReversed() : options).map(({ description, label, variant }) => (
          <Button
            key={label}
            size={makes || compact ? 'tool' : 'control'}
            kind={variant === 'primary' ? 'solid' : variant === 'ghost' ? 'plain' : 'line'}
            title={description}
            onPointerDown={() => (pressed.current = label)}
            // The card may come up under a hand that is pressing something else; a key has no count.
            onClick={({ detail }) => (detail === 0 || (detail === 1 && pressed.current === label)) && onChoose(label)}
          >
            {label}
          </Button>
        ))}
      </div>
    </>
  );
}
