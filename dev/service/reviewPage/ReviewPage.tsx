/*
 * Puts the review page together: it loads the review, settles the reviewer's name and joins film,
 * play bar and notes. ReviewPage decides between nothing, a closed door and the Desk. Desk owns
 * what its parts share: the chosen version, the draft and the lit note. A draft comes from the
 * picture, the keys or the phone's note box, and say turns it into an anchor and sends it.
 * Pressing a pin or a time chip runs show, which moves the film and lights the note. At most one
 * of draft and lit note is set by these paths.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { Notice } from '@vantora/kit/panels/Notice.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { useEffect, useState } from 'react';
import { Avatar } from './Avatar.tsx';
import { Door, WhoIsWatching } from './Doors.tsx';
import { NoteBox } from './NoteBox.tsx';
import { Notes, type NoteActions } from './Notes.tsx';
import { Picture, type Draft } from './Picture.tsx';
import { PlayBar } from './PlayBar.tsx';
import { momentOf } from './initials.ts';
import type { NewNote, PageAnchor, PageNote, PageState, PageVersion } from './pageState.ts';
import { useFilm } from './useFilm.ts';
import { useFilmKeys } from './useFilmKeys.ts';
import { usePhone } from './usePhone.ts';
import { useReview } from './useReview.ts';

const nameKey = 'vantora-reviewer';

/** What somebody sees who was sent a link: the film, and what is said about it. */
export function ReviewPage() {
  const { remove, review, send } = useReview();
  // Read once, on the first render. Both hooks must stay above the early returns, since React
  // needs the same hooks in the same order on each render.
  const [guest, setGuest] = useState(() => localStorage.getItem(nameKey));
  if (review.at === 'loading') return null;
  if (review.at === 'closed') {
    return (
      <main className="grid h-full place-items-center p-5">
        <Door door={review.door} />
      </main>
    );
  }
  const { state } = review;
  // A name the service knows goes before the one kept in this browser. When both are null,
  // WhoIsWatching is shown along with the Desk until a name is given.
  const name = state.you.name ?? guest;
  return (
    <>
      <Desk state={state} name={name} write={(note) => send({ ...note, name })} remove={({ id }) => remove(id)} />
      {name === null && (
        <WhoIsWatching
          owner={state.owner}
          onName={(given) => {
            localStorage.setItem(nameKey, given);
            setGuest(given);
          }}
        />
      )}
    </>
  );
}

interface DeskProps {
  state: PageState;
  name: string | null;
  write: (note: Omit<NewNote, 'name'>) => Promise<void>;
  remove: NoteActions['remove'];
}

function Desk({ name, remove, state, write }: DeskProps) {
  const film = useFilm();
  const isPhone = usePhone();
  const newest = state.versions.at(-1);
  // The initial value counts for the first render alone. When a newer version arrives later, the
  // reviewer therefore stays on the one being watched and gets the notice instead.
  const [chosen, setChosen] = useState(newest?.id);
  // Holds an id rather than a flag, so dismissing the notice for one version does not silence it
  // for the next. The notice also waits until the newest version has a film.
  const [dismissed, setDismissed] = useState<string>();
  // Falls back to the newest when the chosen id is unset or no longer in the list. It is undefined
  // when there are no versions at all.
  const version = state.versions.find(({ id }) => id === chosen) ?? newest;
  const [draft, setDraft] = useState<Draft | null>(null);
  const [litId, setLit] = useState<string>();
  // Looked up on each render, so the mark on the picture disappears once its note is gone from the
  // state.
  const lit = state.notes.find(({ id }) => id === litId);
  // The pins of the play bar: root notes made on this version that have a moment. PlayBar relies
  // on that last test, as it uses the moment without checking it.
  const onFilm = state.notes.filter(
    ({ anchor, parentId, versionId }) => !parentId && versionId === version?.id && momentOf(anchor) !== undefined,
  );
  // The void makes the effect return undefined; otherwise React would be handed the title string
  // as if it were a cleanup function.
  useEffect(() => void (document.title = state.title), [state.title]);

  // Opening a draft puts out the lit note, and show does the reverse, so the two marks do not
  // compete on the picture. Passing null just drops the draft.
  function begin(next: Draft | null) {
    setDraft(next);
    if (next) setLit(undefined);
  }
  // With the pen there are no points yet, without it there is one in the centre. It reads version
  // without a check, so callers must make sure first that there is one.
  const middle = (at: number, isDrawing: boolean): Draft => ({
    at,
    points: isDrawing ? [] : [[version!.width / 2, version!.height / 2]],
    isDrawing,
  });
  // Pauses before reading the time, so that the draft belongs to the frame that stays on the
  // screen.
  useFilmKeys(film, () => state.canComment && version && (film.pause(), begin(middle(film.time(), false))));

  function show(note: PageNote) {
    const moment = momentOf(note.anchor);
    // A note that names no version leaves the choice as it is.
    if (note.versionId && note.versionId !== version?.id) setChosen(note.versionId);
    film.pause();
    if (moment !== undefined) film.seek(moment);
    setDraft(null);
    setLit(note.id);
  }
  async function say(body: string, operationId: string) {
    // No draft gives a null anchor, a note about the whole film. A draft with points becomes a
    // region, and one without points, as after focusing the phone's box, becomes a plain moment.
    const anchor: PageAnchor | null = draft && {
      ...(draft.points.length > 0
        ? { kind: 'region' as const, points: draft.points, at: draft.at }
        : { kind: 'moment' as const, time: draft.at }),
    };
    await write({ anchor, body, operationId, parentId: null, versionId: version?.id ?? null });
    // Comes after the write, so a failed one leaves the draft and its mark in place.
    setDraft(null);
  }
  const pen = draft && {
    on: draft.isDrawing,
    // Taking up the pen clears the points, so that an earlier spot does not become part of the
    // line. Putting it down keeps what was drawn. The time stays the same either way.
    toggle: () => setDraft({ ...draft, isDrawing: !draft.isDrawing, points: draft.isDrawing ? draft.points : [] }),
  };
  const actions: NoteActions = {
    show,
    remove,
    // A reply carries no anchor and takes the version of the note it answers, which may differ
    // from the one on the screen.
    reply: (note, body, operationId) =>
      write({ anchor: null, body, operationId, parentId: note.id, versionId: note.versionId }),
  };

  // On a phone one box serves both uses: its key goes from "all" to "at" when a draft opens, so
  // React mounts a new NoteBox and autoFocus applies again. Elsewhere a draft gets its own box
  // near the mark, invisible while isDown is set so that it does not cover the line being drawn.
  return (
    <div className="flex h-full flex-col phone:h-auto phone:min-h-full">
      <Header state={state} name={name} version={version} onVersion={setChosen} />
      <main className="flex min-h-0 flex-1 pb-2.5 pl-2.5 phone:flex-col phone:p-0">
        <section
          data-chrome="night"
          aria-label="Film"
          className="flex min-w-0 flex-1 flex-col rounded-panel bg-stage text-ink phone:sticky phone:top-0 phone:z-(--layer-sticky) phone:flex-none phone:rounded-none"
        >
          {version && (
            <>
              <div className="@container-[size] relative m-2.5 mb-0 grid min-h-0 flex-1 place-items-center phone:m-0 phone:[container-type:normal]">
                <Picture
                  {...{ version, film, draft, lit }}
                  name={name ?? ''}
                  canComment={state.canComment}
                  onDraft={begin}
                />
                {draft && pen && !isPhone && (
                  <div
                    style={placeFor(draft, version)}
                    className={classNames(
                      'absolute z-5 w-[316px] rounded-panel bg-raised py-2 pr-2 pl-3 text-body shadow-pop',
                      draft.isDown && 'invisible',
                    )}
                  >
                    <NoteBox
                      autoFocus
                      label={`Say something at ${filmTime(draft.at, 0)}`}
                      pen={pen}
                      onSend={say}
                      onCancel={() => setDraft(null)}
                    />
                  </div>
                )}
              </div>
              <PlayBar
                film={film}
                seconds={version.seconds}
                notes={onFilm}
                litId={litId}
                hint={state.canComment ? 'Press the picture to say something about it' : ''}
                onNote={show}
              />
            </>
          )}
        </section>
        <aside
          aria-label="Notes"
          className="flex w-[348px] flex-none flex-col not-phone:narrow:w-[316px] phone:w-auto phone:flex-1"
        >
          <p className="hidden items-baseline gap-2 px-4 pt-3.5 pb-1 phone:flex">
            <b className="truncate cut-wide font-title">{state.title}</b>
            {version && <span className="text-tool text-ink-3">{versionWords(version)}</span>}
          </p>
          <Notes state={state} versionId={version?.id} litId={litId} actions={actions} />
          {state.canComment && (
            <div className="mx-2.5 mt-auto rounded-panel bg-field px-3 py-2.5 text-read inset-ring inset-ring-line-strong phone:sticky phone:bottom-3 phone:mb-3 phone:shadow-pop">
              <NoteBox
                key={isPhone && draft ? 'at' : 'all'}
                autoFocus={isPhone && draft !== null}
                label={
                  isPhone
                    ? `Say something at ${filmTime(draft?.at ?? film.time(), 0)}`
                    : 'Something about the whole film'
                }
                pen={
                  isPhone && version
                    ? (pen ?? { on: false, toggle: () => (film.pause(), begin(middle(film.time(), true))) })
                    : undefined
                }
                onFocus={() =>
                  isPhone &&
                  !draft &&
                  version &&
                  (film.pause(), begin({ ...middle(film.time(), true), isDrawing: false }))
                }
                onSend={say}
                onCancel={isPhone && draft ? () => setDraft(null) : undefined}
              />
            </div>
          )}
        </aside>
      </main>
      {newest && version && newest.number > version.number && newest.film && dismissed !== newest.id && (
        <div className="fixed top-14 right-4 z-(--layer-notice)">
          <Notice
            actions={<TextButton onClick={() => setChosen(newest.id)}>Watch it</TextButton>}
            onDismiss={() => setDismissed(newest.id)}
          >
            Version {newest.number} is here.{answered(state.notes)}
          </Notice>
        </div>
      )}
    </div>
  );
}

interface HeaderProps {
  state: PageState;
  name: string | null;
  version: PageVersion | undefined;
  onVersion: (id: string) => void;
}

function Header({ name, onVersion, state, version }: HeaderProps) {
  // The menu lists the newest first. toReversed makes a copy, which matters because Desk takes the
  // last entry of state.versions as the newest.
  const options = state.versions.toReversed().map((one) => ({ value: one.id, label: versionWords(one) }));
  return (
    <header className="grid h-11 flex-none grid-cols-[1fr_auto_1fr] items-center px-[18px] text-read phone:hidden">
      <b className="flex items-center gap-1.5 cut-wide font-title">
        <Logo /> Vantora
      </b>
      <span className="flex min-w-0 items-center gap-1">
        <h1 className="truncate cut-wide text-body font-title">{state.title}</h1>
        {version && (
          <DropdownMenu
            aria-label="Version"
            trigger={
              <Button size="tool">
                {versionWords(version)}
                <Icon name="chevronDown" size={12} />
              </Button>
            }
          >
            <MenuRadioGroup value={version.id} options={options} onChange={onVersion} />
          </DropdownMenu>
        )}
      </span>
      {name && (
        <span className="flex items-center justify-end gap-2 text-ink-2">
          <Avatar small name={name} />
          <span className="truncate">{name}</span>
        </span>
      )}
    </header>
  );
}

/**
 * The shapes find their gradient through the id "logo", which must stay unique in the whole
 * document.
 */
const Logo = () => (
  <svg width="22" height="22" viewBox="0 0 100 100" aria-hidden>
    <defs>
      <linearGradient id="logo" gradientUnits="userSpaceOnUse" x1="10" y1="14" x2="84" y2="84">
        <stop stopColor="var(--mark-from)" />
        <stop offset="1" stopColor="var(--mark-to)" />
      </linearGradient>
    </defs>
    <g fill="url(#logo)">
      <path d="M7.4 25.8Q5.0 17.0 14.2 17.0L27.7 17.0Q33.0 17.0 34.4 22.2L48.6 74.2Q51.0 83.0 41.8 83.0L28.3 83.0Q23.0 83.0 21.6 77.8Z" />
      <path d="M92.9 24.6Q95.0 17.0 87.1 17.0L72.6 17.0Q68.0 17.0 66.8 21.4L57.0 57.2Q56.6 58.8 57.0 60.4L62.0 78.6Q63.2 83.0 67.8 83.0L72.4 83.0Q77.0 83.0 78.2 78.6Z" />
    </g>
  </svg>
);

const day = new Intl.DateTimeFormat('en', { day: 'numeric', month: 'short' });

function versionWords({ at, number }: PageVersion): string {
  const made = new Date(at);
  // Compares calendar days in the reader's time zone, not hours: a version made at 23:50 is no
  // longer "today" at 00:10. An older one reads like "Version 3, Mar 5".
  return `Version ${number}, ${made.toDateString() === new Date().toDateString() ? 'today' : day.format(made)}`;
}

function answered(notes: PageNote[]): string {
  // Counts the reviewer's own resolved notes across all versions, replies included.
  const count = notes.filter(({ isResolved, isYours }) => isYours && isResolved).length;
  if (!count) return '';
  // The leading space is needed because the result is set directly after the full stop of the
  // notice. With no such notes the empty string adds nothing.
  return count === 1 ? ' One of your notes is in it.' : ` ${count} of your notes are in it.`;
}

/** Under what it is about, and never outside the room. */
function placeFor({ points }: Draft, { height, width }: PageVersion) {
  // Without points the box goes to the middle across and 70% of the way down.
  const across = points.length ? points.map(([x]) => x) : [width / 2];
  // The middle between the leftmost and rightmost point, so a long line has the box centred under
  // it. For one point both are the same.
  const x = (Math.min(...across) + Math.max(...across)) / 2;
  const y = points.length ? Math.max(...points.map((point) => point[1])) : height * 0.7;
  // The box is 316px wide, and 158px is half of that. In a room 1000px wide, a spot at x 1900 of
  // 1920 asks for about 832px and is held at 684px, so the box ends at the right edge.
  return {
    left: `clamp(0px, calc(${(x / width) * 100}% - 158px), calc(100% - 316px))`,
    top: `clamp(0px, calc(${(y / height) * 100}% + 16px), calc(100% - 92px))`,
  };
}
