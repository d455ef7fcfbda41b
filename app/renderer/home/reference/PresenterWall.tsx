/*
 * Lets the person choose who speaks: a page of tiles, searchable among their own avatars, and
 * behind an avatar with several looks a second view to pick one. The choice lives in the setup
 * store, while the page, the query and the open looks are local. A pick writes the presenter first
 * and then opens the looks where one is due; picking a look there writes the same presenter again
 * with the look added. A presenter of the person's own that has vanished from their list is taken
 * out of the store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { avatarsIn, useOwnAvatars } from '../../making/presenters/ownAvatars.ts';
import { type Person, useFace, usePresenters } from '../../making/presenters/usePresenters.ts';
import { shapeNames } from './recreate.ts';
import { type ChosenPresenter, stillNeedsLook } from './setup.ts';
import { setupActions, useSetup } from './setupStore.ts';
import { useLooks } from './useLooks.ts';

/**
 * Page size for the tiles and the step of Shuffle; a page start is a multiple of it.
 */
const shownAtOnce = 8;
const wall = 'grid grid-cols-3 gap-3 p-1 narrow:grid-cols-2';

/** People who can be made to speak: the person's own first. One of several looks is asked for it. */
export function PresenterWall() {
  const { more, needsKey, next, reading, refusal, sources } = usePresenters(true);
  // The ids are joined into one string because strings compare by value, whereas a new array would
  // look like a change at each read. isOwn splits it again, so an id must hold no space.
  const ownIds = useOwnAvatars(({ answer }) =>
    avatarsIn(answer)
      .map(({ id }) => id)
      .join(' '),
  );
  const presenter = useSetup((setup) => setup.presenter);
  // A list that could not be read says nothing about them.
  const isGone = useOwnAvatars(
    ({ answer }) =>
      presenter?.own === true &&
      answer !== undefined &&
      'avatars' in answer &&
      !answer.avatars.some(({ id }) => id === presenter.id),
  );
  // Runs only when a list was really read and lacks the chosen own avatar. A stock presenter, an
  // answer still to come and a failed one all leave the choice alone.
  useEffect(() => {
    if (isGone) setupActions.change({ presenter: null });
  }, [isGone]);
  const isOwn = (id: string) => ownIds.split(' ').includes(id);
  const [query, setQuery] = useState('');
  // Trimmed, so a query of spaces alone counts as no search.
  const wanted = query.trim().toLowerCase();
  const everybody = sources.flatMap(({ avatars }) => avatars);
  const mine = everybody.filter(({ id }) => isOwn(id));
  // A search covers the person's own avatars only; without one, everybody is in the list.
  const all = wanted ? mine.filter(({ name }) => name.toLowerCase().includes(wanted)) : everybody;
  // Whoever was chosen earlier is in sight.
  const [start, setStart] = useState<number>();
  // Until Shuffle or a search sets start, the page follows the chosen presenter: at index 19 it is
  // floor(19 / 8) * 8 = 16. Nobody found gives -1, thus -8, which Math.max lifts to 0.
  const first =
    start ?? Math.max(0, Math.floor(all.findIndex(({ id }) => id === presenter?.id) / shownAtOnce) * shownAtOnce);
  // Read at mount only: returning with a look already chosen, or still owed, opens the looks
  // directly. Later changes come from pick, from going back and from the subscription below.
  const [withLooks, setWithLooks] = useState(presenter?.look || stillNeedsLook(presenter) ? presenter : null);
  // Whoever went back without a look, and is told so, sees the looks again.
  useEffect(
    () =>
      useSetup.subscribe(({ missing, nudge, presenter: now }, before) => {
        // The subscription hears of every change in the store; comparing with the earlier nudge
        // lets only a new one through, so going back is not undone by an unrelated change.
        if (nudge > before.nudge && missing.has('presenter') && now) setWithLooks(now);
      }),
    [],
  );

  // Picking the presenter who is already chosen keeps the stored object and with it the look;
  // anybody else starts without one. The number of looks is noted only for the person's own
  // avatars.
  function pick({ id, looks, name }: Person) {
    const fresh: ChosenPresenter = { id, name, ...(isOwn(id) && { own: true, ...(looks && { looks }) }) };
    const chosen = presenter?.id === id ? presenter : fresh;
    setupActions.choose('avatar', isOwn(id) ? 'own' : 'stock');
    setupActions.change({ presenter: chosen });
    // Judged by the object just built, because presenter in this closure is still the one from
    // before the pick.
    if (chosen.look || stillNeedsLook(chosen)) setWithLooks(chosen);
  }
  // Further pages belong to the whole list, so none are fetched during a search.
  const hasMore = next !== null && !wanted;
  // Goes on by one page rather than mixing. With 20 people it shows 0 to 7, then 8 to 15, then 16
  // to 19, and then starts again at 0. Moving to 16 asks for more, since 16 + 8 exceeds 20; if
  // those have come by the next press, it goes on to 24 instead.
  function shuffle() {
    const to = first + shownAtOnce;
    if (to + shownAtOnce > all.length && hasMore) more();
    setStart(to >= all.length ? 0 : to);
  }

  // Replaces only what is drawn: this component stays mounted, so the query and the page are still
  // there on the way back.
  if (withLooks) return <Looks avatar={withLooks} onBack={() => setWithLooks(null)} />;
  // How many are not on this page. At 8 people or fewer it is not above zero and Shuffle is left
  // out.
  const others = all.length - shownAtOnce;
  return (
    <div className="-m-1 min-h-0 flex-1 overflow-y-auto">
      {mine.length > shownAtOnce && (
        <SearchField
          aria-label="Search your avatars"
          placeholder={`Search your ${mine.length} avatars`}
          className="p-1"
          value={query}
          onSearch={(words) => {
            setQuery(words);
            setStart(0);
          }}
        />
      )}
      <div role="group" aria-label="Presenters" className={wall}>
        {all.slice(first, first + shownAtOnce).map((person) => (
          <PersonTile
            key={person.id}
            person={person}
            whose={isOwn(person.id) ? ownWords(person) : 'Zentrik'}
            chosen={person.id === presenter?.id}
            onPick={() => pick(person)}
          />
        ))}
        {others > 0 && (
          <button type="button" aria-label="Shuffle" onClick={shuffle} className="group min-w-0 text-left text-read">
            <span className="grid aspect-[12/10] place-items-center rounded-panel bg-hover text-ink-2 group-hover:bg-press group-hover:text-ink">
              <Icon name="sort" size={18} />
            </span>
            <span className="mt-[5px] block truncate">
              <b className="font-strong">Others</b>{' '}
              <span className="figures text-tool text-ink-3">
                {others.toLocaleString('en-US')}
                {hasMore ? '+' : ''} more
              </span>
            </span>
          </button>
        )}
        {everybody.length === 0 &&
          reading &&
          [0, 1, 2].map((at) => <Shimmer key={at} className="aspect-[12/10] rounded-panel" />)}
      </div>
      {wanted && all.length === 0 && (
        <p role="status" className="p-1 text-read text-ink-2">
          None of your avatars is called “{query.trim()}”.
        </p>
      )}
      {everybody.length === 0 && reading && (
        <p role="status" className="sr-only">
          Loading Zentrik presenters…
        </p>
      )}
      {refusal !== null && (
        <p role="alert" className="flex items-center gap-3 p-1 text-read text-ink-2">
          {needsKey ? 'Add a Zentrik API key to pick a presenter.' : refusal}
          <Button
            kind="line"
            size="tool"
            // oxlint-disable-next-line unicorn/no-thenable -- the name is the ask's own
            onClick={() => (needsKey ? openKeyAsk({ from: 'card', then: more }) : more())}
          >
            {needsKey ? 'Add key' : 'Retry'}
          </Button>
        </p>
      )}
    </div>
  );
}

/**
 * An avatar without a count is taken to have one look.
 */
const ownWords = ({ looks = 1 }: Person) => (looks > 1 ? `Yours, ${looks} looks` : 'Yours');

interface PersonTileProps {
  person: Person;
  whose: string;
  chosen: boolean;
  onPick: () => void;
}

/**
 * A component of its own because useFace is a hook and may not be called inside the map over the
 * people.
 */
function PersonTile({ chosen, onPick, person: { id, name }, whose }: PersonTileProps) {
  return (
    <button
      type="button"
      data-presenter={id}
      aria-pressed={chosen}
      onClick={onPick}
      className="min-w-0 rounded-panel text-left text-read"
    >
      <PictureTile src={useFace(id)} chosen={chosen} className="aspect-[12/10] rounded-panel!" />
      <span className="mt-[5px] block truncate">
        <b className="mr-1.5 font-strong">{name}</b>
        <span className="text-tool text-ink-3">{whose}</span>
      </span>
    </button>
  );
}

/** The looks of one of the person's avatars; those made for the reference's shape stand first. */
function Looks({ avatar, onBack }: { avatar: ChosenPresenter; onBack: () => void }) {
  // Compared by look id alone, so it marks a look in whichever avatar's list holds that id.
  const chosen = useSetup(({ presenter }) => presenter?.look?.id);
  // Until the facts of the reference video are in the store, looks are judged as for landscape.
  const shape = useSetup(({ video }) => video?.shape ?? 'landscape');
  // When a look is picked, the length of this list is stored as the avatar's count, in place of
  // the one that came with the person.
  const { looks, reading, refusal, retry } = useLooks(avatar, shape);
  const shapeWords = shapeNames[shape].toLowerCase();
  // True only for a finished, successful reading with exactly one look. An empty list stays open,
  // to say that no look is ready.
  const isPlain = !reading && !refusal && looks.length === 1;
  // The parent passes a new onBack at each render. As an effect event it can be called in its
  // latest form without making the effect run again. Leaving this way stores no look.
  const leave = useEffectEvent(onBack);
  useEffect(() => {
    // There is nothing to choose.
    if (isPlain) leave();
  }, [isPlain]);
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2">
      <header className="flex items-center gap-1.5 text-read">
        <IconButton size="tool" label="Back to avatars" onClick={onBack}>
          <Icon name="chevronLeft" size={15} />
        </IconButton>
        <b className="font-strong">{avatar.name}</b>
        {looks.length > 0 && (
          <span className="min-w-0 truncate text-ink-2">
            Pick a look. Those marked Fits are made for {shapeWords} video, like your reference.
          </span>
        )}
      </header>
      <div role="group" aria-label={`Looks of ${avatar.name}`} className={`${wall} -m-1 min-h-0 overflow-y-auto`}>
        {reading &&
          looks.length === 0 &&
          [0, 1, 2].map((at) => <Shimmer key={at} className="aspect-[12/10] rounded-panel" />)}
        {looks.map(({ fits, id, name }) => (
          <button
            key={id}
            type="button"
            data-look={id}
            aria-pressed={id === chosen}
            onClick={() => setupActions.change({ presenter: { ...avatar, looks: looks.length, look: { id, name } } })}
            className="min-w-0 rounded-panel text-left text-read"
          >
            <LookPicture avatar={avatar.id} look={id} chosen={id === chosen}>
              {fits && (
                <span title={`Made for ${shapeWords} video`} className="flex">
                  <Badge tone="picture">Fits</Badge>
                </span>
              )}
            </LookPicture>
            <span className="mt-[5px] block truncate">{name}</span>
          </button>
        ))}
      </div>
      {!reading && looks.length === 0 && !refusal && (
        <p className="text-read text-ink-2">No look is ready. Pick another avatar.</p>
      )}
      {refusal && (
        <p role="alert" className="flex items-center gap-3 text-read text-ink-2">
          {refusal}
          <Button kind="line" size="tool" busy={reading} onClick={retry}>
            {reading ? 'Loading…' : 'Retry'}
          </Button>
        </p>
      )}
    </div>
  );
}

/**
 * Separate for the same reason as PersonTile: one useFace call for each look.
 */
function LookPicture({
  avatar,
  children,
  chosen,
  look,
}: {
  avatar: string;
  look: string;
  chosen: boolean;
  children: ReactNode;
}) {
  return (
    <PictureTile
      src={useFace(avatar, look)}
      chosen={chosen}
      topLeft={children}
      className="aspect-[12/10] rounded-panel!"
    />
  );
}
