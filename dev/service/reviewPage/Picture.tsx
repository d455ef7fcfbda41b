/*
 * Shows the film, or its poster while there is no film yet, and turns presses, pen strokes and the
 * Enter key into drafts. Picture keeps no draft of its own: it reports each change through onDraft
 * and draws whatever comes back as a prop. Points are stored in the pixels of the version, not of
 * the screen, so a mark lands on the same spot at any display size. pointOf converts on the way
 * in, and Mark converts back for display.
 */
import { useRef, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react';
import { classNames } from '@vantora/kit/classNames.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { PageAnchor, PageNote, PageVersion } from './pageState.ts';
import { initials } from './initials.ts';
import type { Film } from './useFilm.ts';

type Points = [number, number][];

/** What the reviewer is about to say something about. */
export interface Draft {
  at: number;
  /** One is a spot, more are a line of the pen. */
  points: Points;
  /** The pen is in hand. */
  isDrawing: boolean;
  /** It is on the picture right now. */
  isDown?: boolean;
}

interface PictureProps {
  version: PageVersion;
  film: Film;
  draft: Draft | null;
  /** Its mark is shown. */
  lit: PageNote | undefined;
  canComment: boolean;
  /** The reviewer's own. */
  name: string;
  onDraft: (draft: Draft | null) => void;
}

/** The film, with what is marked on it. A press says something about that spot; with the pen in hand it draws. */
export function Picture({ canComment, draft, film, lit, name, onDraft, version }: PictureProps) {
  const { height, width } = version;
  const box = useRef<HTMLDivElement>(null);
  // The stroke in progress, or null when the pen is up. Being a ref, it takes in quick moves
  // without waiting for a render between them.
  const line = useRef<Points | null>(null);

  function pointOf({ clientX, clientY }: PointerEvent): [number, number] {
    const { height: tall, left, top, width: wide } = box.current!.getBoundingClientRect();
    // The share of the box times the film's own size. With a 1920 wide film shown 960 wide from
    // left 100, a press at clientX 580 gives 480 / 960 * 1920 = 960.
    return [Math.round(((clientX - left) / wide) * width), Math.round(((clientY - top) / tall) * height)];
  }
  function begin(event: PointerEvent<HTMLDivElement>) {
    if (!canComment || event.button !== 0) return;
    film.pause();
    const point = pointOf(event);
    // Without the pen a press is complete at once: it starts a fresh draft with one point, and no
    // stroke is recorded.
    if (!draft?.isDrawing) return onDraft({ at: film.time(), points: [point], isDrawing: false });
    // The capture keeps moves and the release coming to this box when the pen slides off it;
    // otherwise the stroke would not be ended by lift.
    event.currentTarget.setPointerCapture(event.pointerId);
    line.current = [point];
    // Spreading the draft keeps its time, so the line belongs to the moment at which the draft was
    // opened.
    onDraft({ ...draft, points: [point], isDown: true });
  }
  function draw(event: PointerEvent) {
    if (!line.current || !draft) return;
    line.current.push(pointOf(event));
    // A copy goes out, because the array in the ref keeps growing and must not change a draft that
    // was already handed over.
    onDraft({ ...draft, points: [...line.current] });
  }
  function lift() {
    if (line.current && draft) onDraft({ ...draft, isDown: false });
    line.current = null;
  }
  function press({ key }: KeyboardEvent) {
    if (key !== 'Enter' || !canComment) return;
    film.pause();
    // A keyboard has no position, so the draft starts at the centre of the picture.
    onDraft({ at: film.time(), points: [[Math.round(width / 2), Math.round(height / 2)]], isDrawing: false });
  }

  return (
    <div
      ref={box}
      data-picture
      role={canComment ? 'button' : undefined}
      tabIndex={canComment ? 0 : undefined}
      aria-label={canComment ? 'Say something about the picture' : undefined}
      onPointerDown={begin}
      onPointerMove={draw}
      onPointerUp={lift}
      onKeyDown={press}
      style={{ '--shape': width / height, aspectRatio: `${width} / ${height}` } as CSSProperties}
      className={classNames(
        'relative w-[min(100cqw,100cqh*var(--shape))] overflow-clip rounded-clip phone:w-full phone:rounded-none',
        canComment && (draft?.isDrawing ? 'cursor-crosshair touch-none' : 'cursor-pointer'),
      )}
    >
      {version.film ? (
        <video
          ref={film.ref}
          {...film.events}
          src={version.film}
          poster={version.poster ?? undefined}
          playsInline
          preload="auto"
          className="block size-full"
        />
      ) : (
        <BeingChecked poster={version.poster} />
      )}
      {lit && <Mark anchor={lit.anchor} author={lit.author} size={version} />}
      {draft && <Mark anchor={{ kind: 'region', points: draft.points }} author={name} size={version} isOwn />}
    </div>
  );
}

function BeingChecked({ poster }: { poster: string | null }) {
  return (
    <>
      {poster && <img src={poster} alt="" className="size-full object-cover opacity-35" />}
      <p
        role="status"
        className="absolute inset-x-0 bottom-0 flex items-center gap-2.5 bg-stage px-3.5 py-3 text-read text-ink"
      >
        <LiveDiamond />
        Vantora is checking the video. It plays here in about a minute.
      </p>
    </>
  );
}

interface MarkProps {
  anchor: PageAnchor | null;
  author: string;
  size: { width: number; height: number };
  isOwn?: boolean;
}

function Mark({ anchor, author, isOwn = false, size: { height, width } }: MarkProps) {
  const [first] = anchor?.kind === 'region' ? anchor.points : [];
  // Draws nothing for a note about a moment or a range, nor for a region whose points are still
  // empty, as when the pen was just taken up.
  if (anchor?.kind !== 'region' || !first) return null;
  // The viewBox has the film's size, so stored points go in unchanged. The dark, wider line
  // underneath keeps the accent line visible on bright pictures.
  if (anchor.points.length > 1) {
    const points = anchor.points.map((point) => point.join(',')).join(' ');
    return (
      <svg
        aria-hidden
        viewBox={`0 0 ${width} ${height}`}
        className="pointer-events-none absolute inset-0 size-full fill-none [stroke-linecap:round] [stroke-linejoin:round]"
      >
        <polyline points={points} vectorEffect="non-scaling-stroke" strokeWidth={6} className="stroke-black/45" />
        <polyline points={points} vectorEffect="non-scaling-stroke" strokeWidth={4} className="stroke-accent" />
      </svg>
    );
  }
  // A single point becomes a pin. It is shifted up by its own height, so its sharper bottom left
  // corner touches the spot.
  return (
    <i
      aria-hidden
      style={{ left: `${(first[0] / width) * 100}%`, top: `${(first[1] / height) * 100}%` }}
      className={classNames(
        'pointer-events-none absolute grid size-[26px] -translate-y-full place-items-center rounded-full rounded-bl-[4px] text-[10px] leading-none font-title not-italic shadow-pop',
        isOwn ? 'bg-accent text-on-accent' : 'bg-solid text-on-solid',
      )}
    >
      {initials(author)}
    </i>
  );
}
