/*
 * Draws one animation as a list item: a header with its curve, name, length and start, and below
 * it, when opened, the rows to change it. Only the open state is kept here; changes go straight to
 * the edits of the film context, and the fields show what the animation prop holds. Its method and
 * whether it is keyframed decide which rows appear: keyframed ones list times to jump to, the
 * others have fields for their values. Times are shown with the offset from `useBeginning` added,
 * which is taken off again before a new start is written.
 */
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { filmTime, readFilmTime } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useState } from 'react';
import type { LayerAnimation } from '../../studio/animation/layerAnimations.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { curvePath, EaseEditor } from '../../timeline/lanes/EaseEditor.tsx';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { useBeginning } from '../useBeginning.ts';
import { PathRows } from './PathRows.tsx';
import { ADDABLE, describeAnimation, easeLabel, nameAnimation, propertyLabel } from './animationWords.ts';

/**
 * Both forms read typed text in the same way and differ only in how they write it.
 */
const moment = { write: (seconds: number) => filmTime(seconds), read: readFilmTime };
/**
 * Turning the fixed text back into a number drops idle zeros: 1.5 is written as "1.5 s", not "1.50
 * s", and 1.234 as "1.23 s".
 */
const length = { write: (seconds: number) => `${Number(seconds.toFixed(2))} s`, read: readFilmTime };

/** One animation: what it does in a word, and opened all that can be changed of it. */
export function AnimationCard({ animation, startsOpen }: { animation: LayerAnimation; startsOpen: boolean }) {
  // The context's `animation` holds the edits and is renamed, because the prop of that name is the
  // animation itself.
  const { animation: edits, player } = useFilm();
  const { selection, refused } = useChosen();
  // The prop counts for the first render only; changing it later neither opens nor closes a card
  // that is already there.
  const [open, setOpen] = useState(startsOpen);
  const { id, method, start, duration, usualEase, keyframes, isKeyframed, values, fixed, isGenerated } = animation;
  // With a start of 2 and an offset of 5 the field shows 7. Typing 9 writes 4, while typing 3
  // would give -2 and writes 0.
  const offset = useBeginning();
  // Either reason is enough: a refusal of edits for the selection, or something that fixes this
  // one animation. The button that unrolls it looks at the refusal alone, since it is offered just
  // where `fixed` is set.
  const disabled = refused !== null || fixed !== null;
  // Without keyframes both are empty and the fields stay blank; with a single one both sides read
  // the same values.
  const [first, last] = [keyframes[0]?.properties ?? {}, keyframes.at(-1)?.properties ?? {}];
  const name = nameAnimation(animation);

  function commit(property: string, typed: string, side: 'from' | 'to') {
    // "40" becomes the number 40, while "50%" stays text. Blank input is tested first because
    // Number('') is 0, and clearing a field would otherwise write a zero.
    const value = typed.trim() !== '' && Number.isFinite(Number(typed)) ? Number(typed) : typed;
    const one = { [property]: value };
    // A `fromTo` has two sets of values. Its first side goes in as the fourth argument, with an
    // empty third one so that no end value is sent along. The other methods have one set, which
    // goes in third place even when it is the `from` side.
    if (method === 'fromTo' && side === 'from') void edits.setValue(selection, id, {}, one);
    else void edits.setValue(selection, id, one);
  }
  // A plain function that returns the input, not a component. A component defined in here would be
  // a new type at each render, and React would mount the input afresh and lose what is being
  // typed.
  const field = (property: string, side: 'from' | 'to') => (
    <CommitInput
      aria-label={`${propertyLabel(property)} ${side === 'from' ? 'at first' : 'in the end'}`}
      size="tool"
      className="min-w-0 flex-1"
      value={String((side === 'from' ? first : last)[property] ?? '')}
      disabled={disabled}
      onCommit={(typed) => commit(property, typed, side)}
    />
  );

  // The value rows follow the method: `to` and `set` show only the end, `from` only the beginning,
  // and `fromTo` both. A `set` has no length or ease, so those rows are left out. A start of null
  // shows no time in the header and disables its field. The keyframe buttons are keyed by
  // percentage, so no two keyframes may share one.
  return (
    <li>
      <button
        type="button"
        aria-expanded={open}
        title={describeAnimation(animation, selection.label)}
        className="flex h-7 w-full items-center gap-2 rounded-control text-left transition-colors hover:bg-hover"
        onClick={() => setOpen(!open)}
      >
        <svg viewBox="-0.05 -0.3 1.1 1.6" width="28" height="20" className="flex-none" aria-hidden>
          <path
            d={curvePath(usualEase, 32)}
            className="fill-none stroke-ink-2 stroke-[1.5]"
            vectorEffect="non-scaling-stroke"
          />
        </svg>
        <span className="min-w-0 flex-1 truncate">
          {name}
          {duration > 0 && <span className="text-ink-3"> {length.write(duration)}</span>}
        </span>
        {start !== null && <span className="figures text-ink-2">{filmTime(start + offset)}</span>}
      </button>
      {open && (
        <div className="mb-1.5">
          {fixed !== null && (
            <p className="py-1 text-ink-3">
              {selection.label} {fixed}.{' '}
              {isGenerated && (
                <TextButton
                  title="Rewrite the helper/loop into explicit tweens so this keyframe edits directly"
                  disabled={refused !== null}
                  onClick={() => {
                    // The call below gets the selection without this animation's id, unlike the
                    // other edits of the card.
                    trackPanelControl('button', 'Unroll to edit');
                    void edits.writeOut(selection);
                  }}
                >
                  Unroll to edit
                </TextButton>
              )}
            </p>
          )}
          <PropertyRow name="Starts" own>
            <NumberField
              label="Starts"
              showLabel={false}
              form={moment}
              step={0.1}
              min={0}
              className="w-[72px]"
              value={start === null ? null : start + offset}
              disabled={disabled || start === null}
              onCommit={(time) => void edits.retime(selection, id, { position: Math.max(0, time - offset) })}
            />
            {method !== 'set' && (
              <NumberField
                label="Lasts"
                form={length}
                step={0.1}
                min={0}
                className="ml-auto"
                value={duration}
                disabled={disabled}
                onCommit={(seconds) => void edits.retime(selection, id, { duration: seconds })}
              />
            )}
          </PropertyRow>
          {method !== 'set' && (
            <PropertyRow name="Runs" own>
              <Popover
                aria-label="Ease"
                align="end"
                trigger={
                  <button
                    type="button"
                    disabled={disabled}
                    className="flex h-tool min-w-0 flex-1 items-center justify-between rounded-control bg-field px-[9px] inset-ring inset-ring-line-strong disabled:bg-transparent disabled:text-ink-off"
                  >
                    {easeLabel(usualEase)}
                    <Icon name="chevronDown" size={13} />
                  </button>
                }
              >
                <EaseEditor
                  title={name}
                  ease={usualEase}
                  onChange={(ease) => void edits.easeAll(selection, animation, ease)}
                />
              </Popover>
            </PropertyRow>
          )}
          <PathRows animation={animation} disabled={disabled} />
          {isKeyframed ? (
            <PropertyRow name="Keyframes" own>
              <span className="flex flex-wrap">
                {keyframes.map(({ time, percentage }) => (
                  <button
                    key={percentage}
                    type="button"
                    className="figures h-tool rounded-control px-1.5 hover:bg-hover"
                    onClick={() => player.seek(time + offset)}
                  >
                    {filmTime(time + offset)}
                  </button>
                ))}
              </span>
            </PropertyRow>
          ) : (
            values.map((property) => (
              <PropertyRow
                key={property}
                name={propertyLabel(property)}
                own
                onReset={disabled ? undefined : () => void edits.removeValue(selection, id, property)}
              >
                {method !== 'to' && method !== 'set' && field(property, 'from')}
                {method === 'fromTo' && <span className="text-ink-3">to</span>}
                {method !== 'from' && field(property, 'to')}
              </PropertyRow>
            ))
          )}
          <div className="flex justify-end">
            {!isKeyframed && (
              <PropertyChooser
                disabled={disabled}
                offered={Object.keys(ADDABLE).filter((property) => !values.includes(property))}
                onAdd={(property) => {
                  // The name comes from the keys of `ADDABLE`, so there is a value for it. A
                  // `fromTo` gets the same value on both sides and so does not move the property
                  // until one side is changed; for the others the fourth argument stays undefined.
                  const value = { [property]: ADDABLE[property]! };
                  void edits.setValue(selection, id, value, method === 'fromTo' ? value : undefined);
                }}
              />
            )}
            <IconButton
              size="tool"
              label="Remove this animation"
              disabled={disabled}
              onClick={() => {
                // The card does not hide itself after this; it stays until its parent no longer
                // draws it.
                trackPanelControl('button', 'Remove animation');
                void edits.remove(selection, id);
              }}
            >
              <Icon name="trash" size={15} />
            </IconButton>
          </div>
        </div>
      )}
    </li>
  );
}

/**
 * Knows nothing of the animation: it gets the names to offer and gives back the one that was
 * picked.
 */
interface PropertyChooserProps {
  /**
   * The caller has already taken out the properties that the animation has.
   */
  offered: readonly string[];
  disabled: boolean;
  /**
   * Gets the name alone; which value the property begins with is the caller's matter.
   */
  onAdd: (property: string) => void;
}

function PropertyChooser({ offered, disabled, onAdd }: PropertyChooserProps) {
  // When all that can be added is there already, the button is left out, as its menu would open
  // empty.
  if (offered.length === 0) return null;
  return (
    <DropdownMenu
      align="end"
      trigger={
        <IconButton size="tool" label="Animate something else of it" disabled={disabled}>
          <Icon name="plus" size={15} />
        </IconButton>
      }
    >
      {offered.map((property) => (
        <MenuItem key={property} onClick={() => onAdd(property)}>
          {propertyLabel(property)}
        </MenuItem>
      ))}
    </DropdownMenu>
  );
}
