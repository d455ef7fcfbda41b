/*
 * Asks which brand kit a film is to be made in and hands the answer back to whoever opened the
 * menu. A request arrives through useKitAsk, the menu opens beside the element that made it, and
 * the request's answer function gets the chosen kit, or null. Dismissing the menu answers at once;
 * picking a kit closes it first and answers when the choice has been saved. Typing narrows the
 * list, while arrow keys and pointer move one shared highlight.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useId, useState, type KeyboardEvent } from 'react';
import type { ChosenKit } from '../../frame/hosts/hosts.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { kitsHost, useKitAsk, type KitAsk } from '../kitsHost.ts';
import { kitName } from '../kitRecord.ts';
import { beginKit, makeDefault, refreshKits } from '../kitStore.ts';
import { useProjectKit, type ProjectKit } from '../projectKits.ts';
import { KitMenuNewRow, KitMenuRow, NoKitRow } from './KitMenuRow.tsx';

/**
 * These stand in one list with the kit ids, so they must never equal one.
 */
const NONE = 'none';
const NEW = 'new';

/** The kit of the next film, chosen beside what was pressed for it. */
export function KitMenu() {
  const { ask, isOpen } = useKitAsk();
  if (!ask) return null;
  // What asked for the menu may have gone as it opened.
  const by = ask.by instanceof HTMLElement && ask.by !== document.body && ask.by.isConnected ? ask.by : null;
  return (
    <Popover
      open={isOpen}
      onOpenChange={(opens) => !opens && closeMenu(null)}
      anchor={by ?? middle}
      finalFocus={() => (by?.isConnected ? by : false)}
      side="top"
      align="start"
      aria-label="Brand kit"
      className="w-80 p-1.5!"
    >
      <OpenMenu key={ask.project} ask={ask} />
    </Popover>
  );
}

/** It stays drawn as it goes. */
function closeMenu(answer: ChosenKit | null) {
  useKitAsk.getState().ask?.answer(answer);
  useKitAsk.setState({ isOpen: false });
}

/**
 * An anchor without size for when no element can serve. 160 is half the menu's width of 320
 * (w-80), so starting at this left edge centres it: in a window 1200 wide it runs from 440 to 760.
 */
const middle = {
  getBoundingClientRect: () => new DOMRect(window.innerWidth / 2 - 160, window.innerHeight * 0.7, 0, 0),
};

function OpenMenu({ ask: { answer, project } }: { ask: KitAsk }) {
  const kits = useProjectKit(project);
  const [query, setQuery] = useState('');
  const [at, setAt] = useState<string>();
  const listId = useId();
  const wanted = query.trim().toLowerCase();
  const rows = kits.kits.filter((row) => kitName(row).toLowerCase().includes(wanted));
  // In the order drawn below, since the arrow keys step through it. NEW is there whatever is
  // typed, so there is always an entry to fall back on.
  const options = [...rows.map(({ brand_kit_id: id }) => id), ...(wanted ? [] : [NONE]), NEW];
  // The highlight is what was last pointed at, if the search still shows it, then the current kit,
  // then the first entry. When the search matches no kit, that is NEW.
  const active = at !== undefined && options.includes(at) ? at : (options.find((id) => id === kits.id) ?? options[0]!);
  const optionId = (id: string) => `${listId}-${id}`;

  async function pick(id: string) {
    if (id === NEW) {
      // Answered with null before leaving, as no kit is chosen; a new one is begun only if the
      // navigation went through.
      closeMenu(null);
      if (await navigateTo({ kind: 'kits' })) beginKit();
      return;
    }
    // Not closeMenu, which would answer null before the choice is saved.
    useKitAsk.setState({ isOpen: false });
    const choice = id === NONE ? null : id;
    const saved = await kits.choose(choice);
    if (saved.at === 'failed') noticeChannel('agent').showNotice(saved.message, 'error');
    // Null as well for going without a kit, for a failed save and for one overtaken by a later
    // choice.
    answer(saved.at === 'saved' && choice !== null ? kitsHost.chosen(project) : null);
  }

  function press(event: KeyboardEvent) {
    // Enter then confirms the text being composed and must not pick a kit.
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const now = options.indexOf(active);
    // Adding the length keeps the remainder from going negative: up from 0 among 4 entries gives
    // (0 - 1 + 4) % 4 = 3, the last.
    if (step) setAt(options[(now + step + options.length) % options.length]);
    else if (event.key === 'Home' || event.key === 'End') setAt(options.at(event.key === 'Home' ? 0 : -1));
    else if (event.key === 'Enter') void pick(active);
    else return;
    event.preventDefault();
  }

  const option = (id: string) => ({
    id: optionId(id),
    active: active === id,
    onPick: () => void pick(id),
    onHover: () => setAt(id),
  });
  return (
    <div onKeyDown={press}>
      <KitMenuSearch listId={listId} activeId={optionId(active)} query={query} onQuery={setQuery} />
      {kits.failure && kits.kits.length === 0 && (
        <p role="alert" className="px-2 py-1.5 text-failed">
          {kits.failure} <TextButton onClick={() => void refreshKits()}>Try again</TextButton>
        </p>
      )}
      <div id={listId} role="listbox" aria-label="Brand kits">
        <div role="presentation" className="max-h-[min(360px,40vh)] overflow-y-auto">
          {rows.map((row) => (
            <KitMenuRow
              key={row.brand_kit_id}
              row={row}
              selected={kits.id === row.brand_kit_id}
              used={kits.defaultId === row.brand_kit_id}
              twin={hasTwin(row, kits.kits)}
              {...option(row.brand_kit_id)}
            />
          ))}
          {!wanted && <NoKitRow selected={kits.id === null} {...option(NONE)} />}
        </div>
        <KitMenuNewRow {...option(NEW)} />
      </div>
      <MakeDefaultKit {...kits} />
    </div>
  );
}

/**
 * Compared by identity, so row has to be an object out of all; the menu's rows qualify, as filter
 * keeps the same objects.
 */
const hasTwin = (row: ListedKit, all: readonly ListedKit[]) =>
  all.some((other) => other !== row && kitName(other) === kitName(row));

interface KitMenuSearchProps {
  listId: string;
  activeId: string;
  query: string;
  onQuery: (query: string) => void;
}

function KitMenuSearch({ activeId, listId, onQuery, query }: KitMenuSearchProps) {
  return (
    <Field
      autoFocus
      role="combobox"
      aria-expanded
      aria-controls={listId}
      aria-activedescendant={activeId}
      aria-label="Find a brand kit"
      placeholder="Find a brand kit"
      autoComplete="off"
      spellCheck={false}
      icon={<Icon name="search" size={14} />}
      className="mb-1"
      value={query}
      onChange={({ currentTarget }) => onQuery(currentTarget.value)}
    />
  );
}

/** The project's kit for all films to come. */
function MakeDefaultKit({ defaultId, id, kits }: Pick<ProjectKit, 'defaultId' | 'id' | 'kits'>) {
  // Once there is an answer it is shown ahead of the check below, which would hide it as soon as
  // this kit is the default.
  const [answer, setAnswer] = useState<{ text: string; bad: boolean }>();
  const kit = kits.find(({ brand_kit_id: own }) => own === id);
  if (answer)
    return (
      <p role="status" className={answer.bad ? 'px-2 py-1.5 text-failed' : 'px-2 py-1.5 text-ink-2'}>
        {answer.text}
      </p>
    );
  if (!kit || id === defaultId) return null;
  return (
    <button
      type="button"
      onClick={() => void makeDefault(kit.brand_kit_id).then(setAnswer)}
      className="flex w-full items-center gap-2 rounded-control px-2 py-1.5 text-left text-ink-2 transition-colors hover:bg-hover hover:text-ink"
    >
      <Icon name="check" size={14} className="flex-none" />
      <span className="min-w-0 truncate">
        {'Use '}
        <b className="font-strong">{kitName(kit)}</b>
        {' for all new projects'}
      </span>
    </button>
  );
}
