/*
 * Lists the example videos as tiles and makes the pressed one the reference to follow. Examples
 * that are a series stand behind a tab of their own, which appears only when there is at least
 * one. The pressed tile is read from the setup store, while the tab and the New badge are local
 * state, the badge backed by localStorage.
 */
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { useState } from 'react';
import { useExamples } from './examples.ts';
import { clearLink } from './linkFetch.ts';
import { SideBySide } from './SideBySide.tsx';
import { setupActions, useSetup } from './setupStore.ts';

type Collection = 'examples' | 'series';
/**
 * Only whether this entry exists is read; its value does not matter.
 */
const seenPlace = 'vna-badge-reference-series';

/** Videos that the maker offers to follow, each with what came of it. */
export function ExamplesFeed() {
  const examples = useExamples();
  const { fetching, source } = useSetup();
  // What was last asked for, not necessarily what shows: see tab below.
  const [chosen, setChosen] = useState<Collection>('examples');
  // Storage is read once, at mount, so open has to change this state as well for the badge to go
  // at once.
  const [isNew, setNew] = useState(() => localStorage.getItem(seenPlace) === null);
  const series = examples.filter(({ isSeries }) => isSeries);
  // Falls back to the films when no series is there, even if 'series' was chosen: the tabs are
  // gone then, and there would be no way back from an empty list.
  const tab = series.length > 0 ? chosen : 'examples';
  const shown = tab === 'series' ? series : examples.filter(({ isSeries }) => !isSeries);
  // A source of another kind leaves this undefined, so no tile shows as pressed.
  const selected = source?.kind === 'example' ? source.id : undefined;

  // Looking at the series, not merely seeing the tab, is what uses up the New badge.
  function open(next: Collection) {
    setChosen(next);
    if (next !== 'series') return;
    localStorage.setItem(seenPlace, 'seen');
    setNew(false);
  }
  // Clears the link before the example becomes the source. The tiles are disabled while fetching
  // is not null, so this does not run during a fetch.
  function pick(id: string) {
    clearLink();
    setupActions.follow({ kind: 'example', id });
  }

  return (
    <section aria-label="References" className="flex min-h-0 flex-1 flex-col gap-2.5">
      <header className="flex h-8 flex-none items-center justify-between">
        <h2 className="text-body font-strong">{tab === 'series' ? 'Pick a style' : 'Pick a reference'}</h2>
        {series.length > 0 && (
          <TabList label="Pick from" value={tab} onChange={open}>
            <Tab value="examples" className="h-[30px]! px-3! text-body!">
              Films
            </Tab>
            <Tab value="series" className="h-[30px]! px-3! text-body!">
              Series
              {isNew && <Badge>New</Badge>}
            </Tab>
          </TabList>
        )}
      </header>
      <ul className="-m-1 min-h-0 flex-1 columns-[190px] gap-3 overflow-y-auto p-1">
        {shown.map((example) => (
          <li key={example.id} className="break-inside-avoid pb-3">
            <button
              type="button"
              data-reference-example={example.id}
              aria-pressed={example.id === selected}
              disabled={fetching !== null}
              onClick={() => pick(example.id)}
              className="group block w-full rounded-panel text-left disabled:opacity-60"
            >
              <span className="block rounded-panel outline-offset-2 outline-focus transition-[filter] group-hover:brightness-105 group-aria-pressed:outline-2">
                <SideBySide example={example} />
              </span>
              <span className="mt-1.5 block truncate text-read">
                {example.name} <span className="figures text-ink-3">{clockDuration(example.seconds)}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
      {shown.length === 0 && <p className="text-read text-ink-2">No references here just now. Add one of your own.</p>}
    </section>
  );
}
