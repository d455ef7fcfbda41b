/*
 * Edits one slot in a popover beside its pill. The slot picks one of five bodies: a gap with
 * choices, a brand, a free `other` asset, an asset filled by a file, or a plain text or link
 * field. Typed text stays in local state until the field ends, and then goes out through the
 * `SlotEditor`. Buttons and submits end it through `end`, the popover through its own `onClose`,
 * and one shared flag lets only the first of them count.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { useState, type KeyboardEvent, type ReactNode } from 'react';
import { PillPopover } from '../prompt/PillPopover.tsx';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import { pillKeyOf } from '../references/promptReference.ts';
import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { assets, fileNouns, slotTips, type GapChoice } from './slots.data.ts';
import { assetKindOf, choiceOf, gapOf, holdsFile } from './slotWords.ts';

export interface SlotEditor {
  fill: (slot: Slot, text: string) => void;
  /**
   * Puts a changed slot in the place of the one with the same key, as `keep` does with a new
   * label.
   */
  replace: (slot: Slot) => void;
  /** Takes the slot with another of its choices. */
  choose: (slot: Slot) => void;
  remove: (slot: Slot) => void;
  pick: (slot: Slot) => void;
}

interface SlotFieldProps {
  slot: Slot;
  box: PromptHandle;
  editor: SlotEditor;
  onClose: () => void;
}

const plainField = { autoComplete: 'off', spellCheck: false };
const anAddress = 'https://example.com';

/** What a slot takes, beside its pill. What was typed into it is kept however it closes, unless by Escape. */
export function SlotField({ box, editor, onClose, slot }: SlotFieldProps) {
  const kind = assetKindOf(slot);
  const gap = gapOf(slot);
  const label = kind ? assets[kind].name : (gap?.name ?? slot.label);
  // The value the field opened with, against which closing checks for changes. A slot that holds a
  // file starts with empty text, so its `v` is not offered for typing.
  const before = holdsFile(slot) ? '' : (slot.v ?? '');
  const [text, setText] = useState(before);
  // An `other` slot that still has its default name starts empty, so the placeholder asks what it
  // is.
  const [what, setWhat] = useState(slot.label === assets.other.name ? '' : slot.label);
  const roving = useRoving<HTMLDivElement>('grid');
  const typing = { value: text, onChange: ({ target }: { target: { value: string } }) => setText(target.value) };

  /** It ends once: the focus that goes back to the words would end it a second time, and keep what Escape has dropped. */
  const [isFirstEnd] = useState(onceTrue);
  // The flag is spent before anything else, because `box.focus()` can make the popover close; its
  // `onClose` then finds the flag used and returns.
  const end = (act: () => void) => () => {
    isFirstEnd();
    act();
    onClose();
    box.focus();
  };
  // Only `other` has a name of its own to store, so it replaces the whole slot; the rest just fill
  // in the text. For example ` red hat` becomes `Red hat`, a blank name falls back to the default,
  // and blank text becomes undefined.
  function keep() {
    if (kind !== 'other') return editor.fill(slot, text);
    const name = what.trim() || assets.other.name;
    editor.replace({ ...slot, label: name.charAt(0).toUpperCase() + name.slice(1), v: text.trim() || undefined });
  }
  const fill = end(keep);
  const remove = (
    <Button size="tool" className="mr-auto -ml-2" onClick={end(() => editor.remove(slot))}>
      Remove
    </Button>
  );
  const pick = (words: string, autoFocus = false) => (
    <Button size="tool" kind="line" autoFocus={autoFocus} onClick={end(() => editor.pick(slot))}>
      {words}
    </Button>
  );
  const submit = (words: string, isWhole: boolean) => (
    <Button size="tool" kind="solid" type="submit" disabled={!isWhole}>
      {words}
    </Button>
  );

  function choose({ id, input }: GapChoice) {
    // Another choice starts from a slot without `v`, as a value given for the old choice would not
    // fit the new one. Pressing the current choice again keeps the slot and its value.
    const chosen =
      id === slot.choice ? slot : { t: slot.t, key: slot.key, label: slot.label, kind: slot.kind, choice: id };
    editor.choose(chosen);
    // A choice that takes text leaves the field open, with the old text back only if the choice
    // did not change. Other choices end the field, going on to `pick` when they take an input and
    // simply closing when they take none.
    if (input?.kind === 'text') return setText(chosen === slot ? before : '');
    end(() => input && editor.pick(chosen))();
  }

  const form = (onSubmit: () => void, fields: ReactNode, foot?: ReactNode) => (
    <form
      aria-label={label}
      data-slot-field={slot.key}
      data-asset-field={kind}
      className="flex flex-col gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {fields}
      {foot && <div className="flex gap-1.5">{foot}</div>}
    </form>
  );

  function body() {
    // Gaps are tested first, so a slot with choices gets this body whatever its asset kind.
    if (gap) {
      const { id, input } = choiceOf(slot) ?? {};
      const Words = id === 'script' || id === 'own' ? TextArea : Field;
      const enter = (event: KeyboardEvent) => {
        // Shift+Enter still breaks a line in the text area, and an Enter that confirms a composed
        // character must not send half a word.
        if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
        event.preventDefault();
        fill();
      };
      return form(
        fill,
        <>
          <p className="text-ink-2">{gap.hint}</p>
          <div {...roving} role="group" aria-label={gap.name} className="-mx-1.5">
            {gap.choices.map((choice) => (
              <button
                key={choice.id}
                type="button"
                data-rove
                aria-pressed={choice.id === id}
                onClick={() => choose(choice)}
                className="flex h-control w-full items-center justify-between rounded-control px-1.5 -outline-offset-2 transition-colors hover:bg-hover"
              >
                {choice.label}
                {choice.id === id && <Icon name="check" size={14} />}
              </button>
            ))}
          </div>
          {input?.kind === 'text' && (
            <Words
              key={id}
              autoFocus
              aria-label={gap.name}
              placeholder={input.placeholder}
              onKeyDown={enter}
              {...typing}
            />
          )}
        </>,
        remove,
      );
    }
    if (kind === 'brand') {
      return form(
        fill,
        <Field
          autoFocus
          label="Website"
          hint={assets.brand.hint}
          inputMode="url"
          placeholder={anAddress}
          {...plainField}
          {...typing}
        />,
        <>
          {remove}
          {pick('Choose frame.md')}
          {submit('Use', text.trim() !== '')}
        </>,
      );
    }
    if (kind === 'other') {
      return form(
        fill,
        <>
          <Field
            autoFocus
            aria-label="What is it?"
            placeholder="What is it? Outfit, background, prop…"
            autoComplete="off"
            value={what}
            onChange={({ target }) => setWhat(target.value)}
          />
          <Field aria-label="What should it be?" placeholder="What should it be?" autoComplete="off" {...typing} />
        </>,
        <>
          {remove}
          {submit('Add', what.trim() !== '' && text.trim() !== '')}
        </>,
      );
    }
    // The asset kinds that are left take a file: nothing is typed, so submitting does nothing and
    // the buttons do the work.
    if (kind) {
      const noun = fileNouns[slot.kind] ?? 'file';
      return form(
        () => {},
        <p className="truncate text-ink-2">{slot.v ?? assets[kind].hint}</p>,
        <>
          {remove}
          {pick(holdsFile(slot) ? `Replace ${noun}` : `Choose a ${noun}`, true)}
        </>,
      );
    }
    // Neither gap nor asset: a plain line of text or a link, with no Remove button, kept by Enter
    // or by closing.
    const isLink = slot.kind === 'link';
    return form(
      fill,
      <Field
        autoFocus
        label={slot.label}
        hint={slotTips[slot.key]}
        inputMode={isLink ? 'url' : 'text'}
        placeholder={isLink ? anAddress : 'Type it as it should read'}
        {...plainField}
        {...typing}
      />,
    );
  }

  return (
    <PillPopover
      box={box}
      mark="pill-key"
      value={pillKeyOf(slot)}
      label={label}
      onClose={(escaped) => {
        // False when a button or submit has already ended the field, which has then called
        // `onClose` itself.
        if (!isFirstEnd()) return;
        // Escape drops the typing. Any other close writes only what changed, so opening and
        // leaving a field does not touch the slot.
        if (!escaped && (text !== before || (kind === 'other' && what !== slot.label))) keep();
        onClose();
      }}
    >
      {body()}
    </PillPopover>
  );
}

/**
 * Given to `useState` as its initializer, so one flag lasts as long as the mounted field. The
 * first call answers true, every later one false.
 */
function onceTrue() {
  let isOver = false;
  return () => {
    const isFirst = !isOver;
    isOver = true;
    return isFirst;
  };
}
