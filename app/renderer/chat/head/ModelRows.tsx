/*
 * Lists an engine's models to choose from, with an offer below to update the agent for newer ones.
 * A short list is drawn directly; a longer one gets a search field whose query filters what
 * `ModelList` shows. The choice itself is kept by the caller: `chosen` comes in, and a picked row
 * or Enter in the search reports an id through `onChoose`.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { EngineModel, EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { renewAgent, useAgentUpdate } from '../../composer/agents/agentUpdates.ts';

interface ModelRowsProps {
  row: EngineRow;
  models: readonly EngineModel[];
  /** None while the one that was chosen is gone. */
  chosen: EngineModel | undefined;
  /** A request waits for the choice. */
  isAsked: boolean;
  onChoose: (model: string) => void;
}

/** So many stand in the agent's own menu; more are searched in one of their own. */
const inSight = 6;

export function ModelRows({ chosen, isAsked, models, onChoose, row }: ModelRowsProps) {
  // Six models still stand directly in the menu; a seventh brings the search.
  if (models.length > inSight) {
    const rows = (
      <>
        <ModelSearch models={models} chosen={chosen} onChoose={onChoose} />
        <NewerModels row={row} />
      </>
    );
    // When a request waits for the choice, the search stands in the menu itself, with no submenu
    // to open first.
    return isAsked ? (
      rows
    ) : (
      <Submenu label="Model" value={chosen?.name}>
        {rows}
      </Submenu>
    );
  }
  return (
    <>
      <ModelList label="Model" models={models} chosen={chosen} onChoose={onChoose} />
      <NewerModels row={row} />
    </>
  );
}

function ModelList({ chosen, label, models, onChoose }: Omit<ModelRowsProps, 'row' | 'isAsked'> & { label?: string }) {
  return (
    <MenuRadioGroup
      label={label}
      value={chosen?.id ?? ''}
      onChange={onChoose}
      options={models.map(({ id, name }) => ({ value: id, label: name }))}
    />
  );
}

function ModelSearch({ chosen, models, onChoose }: Omit<ModelRowsProps, 'row' | 'isAsked'>) {
  const [query, setQuery] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const box = useRef<HTMLDivElement>(null);
  // The menu takes the focus for itself as it opens.
  useEffect(() => {
    // Waits for a frame so that this focus comes after the menu's own; unmounting sooner cancels
    // it.
    const frame = requestAnimationFrame(() => field.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, []);
  const words = query.toLowerCase().split(/\s+/);
  // Each word must occur somewhere in the name or id, in any order: `mini 4` finds a model named
  // `4 Mini`. An empty query splits into one empty word, which every text includes, so all models
  // show.
  const found = models.filter(({ id, name }) => words.every((word) => `${name} ${id}`.toLowerCase().includes(word)));

  function press(event: KeyboardEvent<HTMLInputElement>) {
    // The menu closes by these.
    if (event.key === 'Tab' || (event.key === 'Escape' && !query)) return;
    // Keeps typed keys from the menu around the field, which could take them for its own.
    event.stopPropagation();
    // The first Escape clears the query; the next one finds it empty, returns above and reaches
    // the menu.
    if (event.key === 'Escape') {
      event.preventDefault();
      setQuery('');
    }
    if (event.key === 'Enter' && query.trim()) {
      event.preventDefault();
      // Enter takes the default model if it is among those found, else the first of them. With
      // nothing typed or nothing found it chooses nothing.
      const first = found.find(({ isDefault }) => isDefault) ?? found[0];
      if (first) onChoose(first.id);
    }
    if (event.key === 'ArrowDown') {
      event.preventDefault();
      // The key was stopped above, so the move into the list is made by hand. It looks for the
      // `menuitemradio` role within this box, so rows of other groups in the menu are not reached.
      box.current?.querySelector<HTMLElement>('[role=menuitemradio]')?.focus();
    }
  }

  return (
    <div ref={box}>
      <Field
        ref={field}
        aria-label="Search models"
        placeholder="Search"
        icon={<Icon name="search" size={14} />}
        autoComplete="off"
        spellCheck={false}
        value={query}
        onKeyDown={press}
        onChange={({ target }) => setQuery(target.value)}
        className="sticky top-0 z-(--layer-sticky) pb-1"
      />
      <ModelList models={found} chosen={chosen} onChoose={onChoose} />
      {found.length === 0 && <p className="px-[9px] py-1.5 text-ink-3">No model is called that.</p>}
    </div>
  );
}

/** New models come with a new version of the agent. */
function NewerModels({ row }: { row: EngineRow }) {
  const update = useAgentUpdate(row);
  if (!update) return null;
  const { failure, running } = update;
  // A new attempt hides the failure of the last one: `running` is asked first, here and in the
  // row's state below.
  const words = running
    ? 'The new models show here when it finishes.'
    : (failure?.message ?? `Update ${row.label} to get them`);
  return (
    <>
      <MenuSeparator />
      <MenuItem
        closeOnClick={false}
        disabled={running}
        data-newer-models={running ? 'running' : failure ? 'failed' : 'offer'}
        className="h-auto! py-1.5"
        onClick={() => void renewAgent(row.id)}
      >
        <span className="grid max-w-56 flex-1 whitespace-normal">
          {running ? `Updating ${row.label}…` : 'Newer models'}
          <span role={failure ? 'status' : undefined} className={failure && !running ? 'text-failed' : 'text-ink-3'}>
            {words}
          </span>
        </span>
        {running ? <Spinner /> : <span className="text-ink-2">{failure ? 'Try again' : 'Update'}</span>}
      </MenuItem>
    </>
  );
}
