/*
 * Lays out a message's brand and tools as chips on one line, where tools can be moved, removed and
 * given a length. The chips are read from the tokens in `stack`, and changes go back through it;
 * kept here are how many fit, whose length is open and whether a drag is under way. The row
 * renders all chips, folded ones unseen, so that `fittingChips` can measure them, and a popover
 * lists them all when some do not fit. Changes that may replace the focused chip run through
 * `settle`, which places the focus again.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';
import { flushSync } from 'react-dom';
import { holdsCommand } from '../../frame/platform.ts';
import type { ChosenKit } from '../../frame/hosts/hosts.ts';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import { readPillToken, writePillToken } from '../references/promptReference.ts';
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { ToolStack } from '../references/wordsAndTools.ts';
import { abilityById } from './abilities.data.ts';
import { abilityLabel } from './abilityLabel.ts';
import { KitChip } from './KitChip.tsx';

/** Pixels: between two chips, of the button for those that do not fit, and of a brand without its name. */
const GAP = 2;
const MORE = 38;
const SHORT_KIT = 38;
/**
 * Pixels a pointer must travel before a press counts as a drag and no longer as a click.
 */
const DRAG = 4;

interface AbilityChipsProps {
  box: PromptHandle;
  stack: ToolStack;
  kit: ChosenKit | null;
  onKit: () => void;
}

/** The brand and the tools of a message, on one line. First the brand loses its name; then tools fold into a list, from the end. */
export function AbilityChips({ box, kit, onKit, stack }: AbilityChipsProps) {
  const row = useRef<HTMLDivElement>(null);
  // Set only while the popover's list is mounted.
  const all = useRef<HTMLUListElement>(null);
  // Infinity lets all chips count as shown until the first measurement.
  const [fitting, setFitting] = useState(Infinity);
  const [timed, setTimed] = useState<number>();
  // A ref, because the click that follows a drag reads it and nothing is drawn from it.
  const dragged = useRef(false);
  // In the order of `stack.tokens`, so an index into one holds for the other.
  const chips = stack.tokens.map((token) => readPillToken(token) as ReferenceOf<'ability'>);
  const shown = Math.min(fitting, chips.length);
  // One string, compared by value: the row is measured anew when a label or the brand's name
  // changes. Changes of the row's own width reach `fold` through the observer.
  const labels = [kit?.name, ...chips.map(abilityLabel)].join();

  useLayoutEffect(() => {
    const element = row.current!;
    const fold = () => setFitting(fittingChips(element));
    fold();
    const observer = new ResizeObserver(fold);
    observer.observe(element);
    return () => observer.disconnect();
  }, [labels]);

  // A chip that folds away hands the focus to the button that holds it now.
  useLayoutEffect(() => {
    if (row.current!.querySelector('[data-folded] :focus'))
      row.current!.querySelector<HTMLElement>('[data-more]')?.focus();
  }, [shown]);

  /** Whatever becomes of a chip, the keyboard stays as near to it as it can. */
  function settle(index: number, change: () => void) {
    // Asked before the change, which may take the focused element out of the document.
    const isListed = all.current?.contains(document.activeElement) === true;
    // Renders at once, so that the queries below find the new chips and not the old ones.
    flushSync(change);
    const within = (list: Element | null) => [
      ...(list?.querySelectorAll<HTMLElement>('li:not([data-folded]) > [data-chip]') ?? []),
    ];
    const near = isListed && all.current ? within(all.current) : within(row.current);
    // With the last of three removed, index 2 is held to 1. With no chip left to focus, the button
    // for folded tools takes over, and without that the prompt box.
    (near[Math.min(index, near.length - 1)] ?? row.current!.querySelector<HTMLElement>('[data-more]') ?? box).focus();
  }

  function press(event: KeyboardEvent, index: number) {
    const { altKey, currentTarget, key, shiftKey } = event;
    // Up and down act like left and right, as the same chips stand in the row and in the popover's
    // list.
    const step = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[key];
    const beside = currentTarget.closest('ul')!.children[index + (step ?? 0)];
    if (key === 'Delete' || key === 'Backspace') settle(index, () => stack.remove(index));
    else if (key.toLowerCase() === 'z' && holdsCommand(event))
      settle(index, () => box.stepHistory(shiftKey ? 'redo' : 'undo'));
    else if (step === undefined) return;
    else if (altKey && beside) settle(index + step, () => stack.move(index, index + step));
    else beside?.querySelector<HTMLElement>('[data-chip]')?.focus();
    // Reached by the keys handled above, an arrow at either end of the list included. Others, such
    // as Tab and Enter, have returned by now and keep their usual effect.
    event.preventDefault();
    event.stopPropagation();
  }

  function drag(event: PointerEvent<HTMLElement>, index: number) {
    const chip = event.currentTarget.parentElement!;
    // Measured once, before anything shifts, and without the folded chips, which are no place to
    // drop on.
    const edges = [...chip.parentElement!.children].slice(0, shown).map((one) => one.getBoundingClientRect().right);
    let to = index;
    dragged.current = false;
    followPointer(event, {
      onMove({ x }, { clientX }) {
        // Stays true once set, even when the pointer comes back to where it began.
        dragged.current ||= Math.abs(x) > DRAG;
        if (dragged.current) chip.style.translate = `${x}px`;
        // Counts the right edges the pointer has passed: with edges at 80, 150 and 230, a pointer
        // at 160 gives 2. Beyond the last edge the count would be 3, and is held to 2.
        to = Math.min(edges.filter((edge) => edge < clientX).length, shown - 1);
      },
      onEnd(kept) {
        // Cleared before the move, or the chip would stand shifted in its new place.
        chip.style.translate = '';
        if (kept && dragged.current) settle(to, () => stack.move(index, to));
      },
    });
  }

  // Serves the row and the popover's list; only in the row can a chip fold or be dragged. A click
  // opens the length menu unless it ends a drag. A click from the keyboard has a `detail` of 0 and
  // counts even if `dragged` is still true from an earlier drag.
  const draw = (chip: ReferenceOf<'ability'>, index: number, inRow: boolean) => {
    // An id that is not in the data gets a star, and no length to change.
    const { icon = 'star', length, line } = abilityById(chip.id) ?? {};
    const isFolded = inRow && index >= shown;
    const keys = `${length ? 'Enter changes its length, ' : ''}Delete removes it, Alt and an arrow moves it.`;
    return (
      <li
        key={index}
        data-ability-chip={chip.id}
        data-folded={isFolded || undefined}
        aria-hidden={isFolded || undefined}
        className="group flex h-control flex-none items-center rounded-control pr-0.5 text-ink-2 transition-colors hover:bg-hover hover:text-ink data-folded:pointer-events-none data-folded:absolute data-folded:opacity-0"
      >
        <button
          type="button"
          data-chip
          tabIndex={isFolded ? -1 : 0}
          title={line}
          aria-label={`${abilityLabel(chip)}, tool ${index + 1} of ${chips.length}. ${keys}`}
          aria-haspopup={length && 'dialog'}
          onKeyDown={(event) => press(event, index)}
          onPointerDown={(event) => inRow && event.button === 0 && drag(event, index)}
          onClick={({ detail }) => length && (detail === 0 || !inRow || !dragged.current) && setTimed(index)}
          className="figures flex h-full flex-1 touch-none items-center gap-[5px] rounded-control pr-0.5 pl-1.5 font-medium whitespace-nowrap -outline-offset-2"
        >
          <Icon name={icon} size={15} />
          {abilityLabel(chip)}
          {length && <Icon name="chevronDown" size={12} />}
        </button>
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Remove ${chip.name}`}
          onClick={() => settle(index, () => stack.remove(index))}
          className="grid size-4 place-items-center rounded-clip text-ink-3 hover:text-ink"
        >
          <Icon name="close" size={11} />
        </button>
      </li>
    );
  };

  // No menu is drawn while `timed` is unset or points past the last chip.
  const open = timed === undefined ? undefined : chips[timed];
  return (
    <div
      ref={row}
      data-ability-stack
      className="relative flex flex-1 items-center gap-0.5 overflow-x-clip text-tool"
      // What is left when all is folded; a foot that has less wraps.
      style={{ minWidth: (kit ? SHORT_KIT : 0) + (chips.length > 0 ? MORE : 0) }}
    >
      {kit && <KitChip kit={kit} onPress={onKit} />}
      <ul aria-label="Tools in this message" data-shown={shown} data-own-arrows className="flex gap-0.5 empty:hidden">
        {chips.map((chip, index) => draw(chip, index, true))}
      </ul>
      {shown < chips.length && (
        <Popover
          side="top"
          aria-label="Tools in this message"
          className="p-1!"
          trigger={
            <button
              type="button"
              data-more
              aria-label={`${chips.length - shown} more ${chips.length - shown === 1 ? 'tool' : 'tools'}`}
              className="figures h-control flex-none rounded-control px-2 font-medium text-ink-2 -outline-offset-2 transition-colors hover:bg-hover hover:text-ink"
            >
              +{chips.length - shown}
            </button>
          }
        >
          <ul ref={all} data-ability-all>
            {chips.map((chip, index) => draw(chip, index, false))}
          </ul>
        </Popover>
      )}
      {open && (
        <LengthMenu
          chip={open}
          anchor={row}
          onSlide={(seconds) => stack.set(stack.tokens.with(timed!, writePillToken({ ...open, seconds })))}
          onClose={(byKey) => (byKey ? settle(timed!, () => setTimed(undefined)) : setTimed(undefined))}
        />
      )}
    </div>
  );
}

/** Folded chips are laid out too, unseen, so that one look tells how many have room. */
function fittingChips(row: HTMLElement): number {
  const widths = [...row.querySelectorAll<HTMLElement>('[data-ability-chip]')].map((chip) => chip.offsetWidth + GAP);
  const upTo = (count: number) => widths.slice(0, count).reduce((sum, width) => sum + width, 0);
  const kit = row.querySelector<HTMLElement>('[data-kit-chip]');
  // A function, because the brand's width has to be read again once its name has been dropped.
  const room = () => row.clientWidth - (kit ? kit.offsetWidth + GAP : 0);
  // The last chip needs no gap behind it.
  const allFit = () => upTo(widths.length) - GAP <= room();
  // Taken off first, so that the brand is measured with its full name and can get it back when
  // there is room.
  row.removeAttribute('data-kit-short');
  if (kit && !allFit()) row.setAttribute('data-kit-short', '');
  // Room for the button is set aside only when something folds. Three chips of 98 pixels count 100
  // each with their gap; in a room of 250 they need 298, so they fold, and 200 + 38 still fits
  // while 300 + 38 does not: two stay.
  return allFit() ? widths.length : widths.filter((_, index) => upTo(index + 1) + MORE <= room()).length;
}

interface LengthMenuProps {
  chip: ReferenceOf<'ability'>;
  anchor: React.RefObject<HTMLElement | null>;
  onSlide: (seconds: number) => void;
  /**
   * True after Enter or Escape, when the focus returns to the chip; any other way of closing
   * leaves the focus alone.
   */
  onClose: (byKey: boolean) => void;
}

function LengthMenu({ anchor, chip, onClose, onSlide }: LengthMenuProps) {
  // Needs a chip whose ability has a length; `timed` is set for no other.
  const { max, min, seconds: usual } = abilityById(chip.id)!.length!;
  // The value under the thumb while it slides. It is shown at once, but the token is written only
  // on commit, which also clears this.
  const [sliding, setSliding] = useState<number>();
  const { seconds = usual } = chip;
  const slider = useRef<HTMLDivElement>(null);
  // The thumb can take the focus only once it has been measured and shown.
  useEffect(() => {
    let frame = requestAnimationFrame(function focus() {
      const thumb = slider.current?.querySelector('input');
      thumb?.focus();
      // Tries again with each frame until the focus has landed; unmounting ends the loop.
      if (document.activeElement !== thumb) frame = requestAnimationFrame(focus);
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return (
    <Popover
      open
      anchor={anchor}
      side="top"
      align="start"
      aria-label="Length"
      initialFocus={false}
      className="w-60"
      onOpenChange={(_open, { reason }) => onClose(reason === 'escape-key')}
    >
      <div
        ref={slider}
        className="flex items-center gap-3"
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          onClose(true);
        }}
      >
        <Slider
          label="Length in seconds"
          min={min}
          max={max}
          value={seconds}
          onPreview={setSliding}
          onCommit={(next) => {
            setSliding(undefined);
            onSlide(next);
          }}
        />
        <span className="figures w-9 text-right">{sliding ?? seconds} s</span>
      </div>
    </Popover>
  );
}
