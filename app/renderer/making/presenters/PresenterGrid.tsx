/*
 * Shows presenters as tiles, one source at a time, and reports the pressed one through `onPick`.
 * The choice itself stays with the owner and comes back as `chosen`; only the selected source is
 * kept here. The switch between sources appears when there is more than one. Further pages are
 * offered under the last source alone, since new pages are added to the service's list, which
 * comes last.
 */
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { useState } from 'react';
import { type Person, useFace, usePresenters } from './usePresenters.ts';

interface PresenterGridProps {
  chosen: string | undefined;
  onPick: (person: Person) => void;
}

/** People to choose from by their faces. */
export function PresenterGrid({ chosen, onPick }: PresenterGridProps) {
  // `true` has the first page read if no presenters are in the shared store yet.
  const { more, next, reading, refusal, sources } = usePresenters(true);
  const [label, setLabel] = useState<string>();
  // A source picked by hand wins, then the one that holds the chosen person, then the first. With
  // nothing picked and the chosen person in the second source, the second opens. Without sources
  // this is undefined, and only the waiting or refusal text can show.
  const source =
    sources.find((one) => one.label === label) ??
    sources.find(({ avatars }) => avatars.some(({ id }) => id === chosen)) ??
    sources[0];
  return (
    <>
      {source && sources.length > 1 && (
        <Segmented
          label="Whose avatars"
          value={source.label}
          options={sources.map((one) => ({ value: one.label, label: one.label }))}
          onChange={setLabel}
        />
      )}
      {source && (
        <div className="-m-1 grid max-h-52 grid-cols-4 gap-2 overflow-y-auto p-1">
          {source.avatars.map((person) => (
            <PersonTile key={person.id} person={person} chosen={person.id === chosen} onPick={onPick} />
          ))}
          {source === sources.at(-1) && next !== null && !reading && (
            <button
              type="button"
              onClick={more}
              className="aspect-square rounded-[8px] text-ink-2 hover:bg-hover hover:text-ink"
            >
              More
            </button>
          )}
        </div>
      )}
      {!source && reading && <p className="animate-late px-1 py-2 text-ink-2">Reading the presenters…</p>}
      {refusal !== null && (
        <p role="alert" className="px-1 py-1 text-failed">
          {refusal}
        </p>
      )}
    </>
  );
}

function PersonTile({
  chosen,
  onPick,
  person,
}: { person: Person; chosen: boolean } & Pick<PresenterGridProps, 'onPick'>) {
  // Each tile asks for its own picture, so faces arrive one by one; until then this is null.
  const face = useFace(person.id);
  return (
    <button
      type="button"
      data-option
      aria-pressed={chosen}
      onClick={() => onPick(person)}
      className="min-w-0 rounded-[8px] text-left"
    >
      <PictureTile src={face} chosen={chosen} className="aspect-square" />
      <span className="block truncate pt-0.5">{person.name}</span>
    </button>
  );
}
