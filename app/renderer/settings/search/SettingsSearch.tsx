/*
 * Renders a search field with a popup list of hits, worked as a combobox: focus stays in the field
 * while a highlight moves through the list. Typing sets the query, and the hits are worked out
 * anew from it on each render. Arrow keys and pointer move the same index, so there is one
 * highlight for both. Picking a hit empties the query, which closes the list, and hands the hit to
 * the parent through `onOpen`.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { holdsCommand } from '../../frame/platform.ts';
import { settingWords } from '../settingsTable.data.ts';
import { findSettings, termsOf, type SettingsHit } from './findSettings.ts';

const listId = 'settings-search-list';
/**
 * The option's id, its React key and the field's `aria-activedescendant` all come from here, since
 * they must agree. The section "general" gives `settings-found-general`, its row `skipDistance`
 * gives `settings-found-general-skipDistance`.
 */
const idOf = (hit: SettingsHit) => `settings-found-${hit.section.id}${hit.kind === 'setting' ? `-${hit.key}` : ''}`;

/** Finds sections and single rows across all sections. */
export function SettingsSearch({ onOpen }: { onOpen: (hit: SettingsHit) => void }) {
  const [query, setQuery] = useState('');
  const [at, setAt] = useState(0);
  const field = useRef<HTMLInputElement>(null);
  const isOpen = query.trim() !== '';
  const hits = findSettings(query);
  // Kept within the list, as the hits can become fewer while `at` stays: `at` 4 with 2 hits gives
  // 1. Without hits it is -1, so `hits[active]` is undefined.
  const active = Math.min(at, hits.length - 1);

  useEffect(() => {
    const focus = (event: globalThis.KeyboardEvent) => {
      // With Caps Lock on the key comes as "F", hence the lower case. Combinations with Shift or
      // Alt are left to others.
      if (!holdsCommand(event) || event.shiftKey || event.altKey || event.key.toLowerCase() !== 'f') return;
      // Keeps a browser's own find bar from opening. The old query is then selected, so that
      // typing replaces it.
      event.preventDefault();
      field.current?.select();
    };
    addEventListener('keydown', focus);
    return () => removeEventListener('keydown', focus);
  }, []);

  function pick(hit: SettingsHit | undefined) {
    // Enter in a list without hits comes here with undefined.
    if (!hit) return;
    setQuery('');
    onOpen(hit);
  }

  function press(event: KeyboardEvent) {
    // While an input method composes a character, Enter and the arrows belong to it. With the list
    // closed all keys pass on, so Escape can still reach a handler further up.
    if (!isOpen || event.nativeEvent.isComposing) return;
    // Steps from `active`, not from `at`, which may lie beyond the end of a shortened list. Both
    // ends stop the highlight; it does not wrap round.
    if (event.key === 'ArrowDown') setAt(Math.min(active + 1, hits.length - 1));
    else if (event.key === 'ArrowUp') setAt(Math.max(active - 1, 0));
    else if (event.key === 'Enter') pick(hits[active]);
    else if (event.key === 'Escape') setQuery('');
    else return;
    // Reached for the four handled keys alone. The caret stays where it is, and the Escape that
    // clears the query does not also reach handlers above.
    event.preventDefault();
    event.stopPropagation();
  }

  // The mouse press inside the list is cancelled, so that a click on an option does not take the
  // focus out of the field.
  return (
    <div className="relative mx-0.5 mb-3 flex-none">
      <Field
        ref={field}
        role="combobox"
        aria-label="Search settings"
        aria-expanded={isOpen}
        aria-controls={listId}
        aria-activedescendant={isOpen && hits[active] ? idOf(hits[active]) : undefined}
        placeholder="Search"
        autoComplete="off"
        spellCheck={false}
        icon={<Icon name="search" size={15} />}
        value={query}
        onChange={({ currentTarget }) => {
          setQuery(currentTarget.value);
          // Another query has other hits, so the highlight goes back to the first.
          setAt(0);
        }}
        onKeyDown={press}
      />
      {isOpen && (
        <div
          id={listId}
          role="listbox"
          aria-label="Settings found"
          className="absolute inset-x-0 top-full z-(--layer-peek) mt-1.5 max-h-[60vh] overflow-y-auto rounded-panel bg-raised p-1 text-read shadow-pop"
          onMouseDown={(event) => event.preventDefault()}
        >
          {hits.length === 0 && <p className="px-2 py-1.5 text-ink-2">No settings found</p>}
          {hits.map((hit, index) => (
            <Option
              key={idOf(hit)}
              hit={hit}
              query={query}
              active={index === active}
              onHover={() => setAt(index)}
              onPick={() => pick(hit)}
            />
          ))}
        </div>
      )}
    </div>
  );
}

interface OptionProps {
  hit: SettingsHit;
  query: string;
  active: boolean;
  onHover: () => void;
  onPick: () => void;
}

function Option({ hit, query, active, onHover, onPick }: OptionProps) {
  const row = useRef<HTMLDivElement>(null);
  // "nearest" scrolls just as far as is needed, and not at all for a row in full view, so pointing
  // at a visible row does not move the list.
  useEffect(() => {
    if (active) row.current?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  // The option above already shows the icon and name of the section, so this one leaves them out.
  const isUnder = hit.kind === 'setting' && hit.under;
  return (
    <div
      ref={row}
      id={idOf(hit)}
      role="option"
      aria-selected={active}
      onPointerMove={onHover}
      onClick={onPick}
      className={classNames('flex items-center gap-2.5 rounded-[7px] px-2 py-1.5', active && 'bg-chosen')}
    >
      <span className="grid w-4 flex-none place-items-center text-ink-2">{!isUnder && hit.section.icon}</span>
      <span className="min-w-0">
        {!isUnder && (
          <span className="block">
            <Marked text={hit.section.label} query={query} />
          </span>
        )}
        {hit.kind === 'setting' && (
          <span className={classNames('block', !isUnder && 'text-ink-2')}>
            <Marked text={settingWords(hit.key).label} query={query} />
          </span>
        )}
      </span>
    </div>
  );
}

/** What was typed stands out, each word of it. */
function Marked({ text, query }: { text: string; query: string }) {
  // Signs with a meaning in a pattern are escaped, so that they are sought as typed: "c++" becomes
  // `c\+\+`.
  const terms = termsOf(query).map((term) => term.replace(/\W/g, '\\$&'));
  // Splitting by a group in brackets keeps the matches, at the odd places: "Your agents" with
  // "agent" gives "Your ", "agent", "s", and the piece at 1 is bold.
  return text.split(new RegExp(`(${terms.join('|')})`, 'gi')).map((piece, at) =>
    at % 2 === 1 ? (
      <b key={at} className="font-title">
        {piece}
      </b>
    ) : (
      piece
    ),
  );
}
