/*
 * Renders a card for whatever a `Peek` describes: one visual, then its title and a line that may
 * gain pixel dimensions. The first source that can be shown wins, in the order brand, film,
 * catalogue piece, video, picture, sound, text, and the icon last. Films and pieces wait out a
 * short rest before their code is imported, with the picture standing in meanwhile. A text, or a
 * sound given by its address, is loaded in an effect that aborts when the address changes or the
 * card goes away.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { BrandReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { SoundLevels } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import type { CatalogPiece, PieceStatus } from '../../player/CatalogPiece.tsx';
import type { PlayerElement } from '../../player/playerElement.ts';
import { useFilmAddress } from '../../studio/frameToken.ts';
import { LevelsWave, SoundWave } from '../../media/SoundWave.tsx';
import { decodeSound } from '../../studio/media/soundWork.ts';
import { BrandThumb } from './BrandThumb.tsx';

/** What can be shown of a thing before it is opened. */
export interface Peek {
  title: string;
  line: string;
  /**
   * Required, because it is what remains when nothing else can be shown.
   */
  icon: IconName;
  brand?: BrandReference | undefined;
  picture?: string | undefined;
  /** `picture` is the file itself, and no small copy. */
  isOriginal?: boolean;
  video?: string | undefined;
  /** A project's film, or one of its scenes. */
  film?: { projectId: string; scene?: ProjectPath } | undefined;
  /** An item of the catalogue, by its name. */
  piece?: string | undefined;
  /** The address of a text, whose beginning is shown. */
  text?: string | undefined;
  /** A project's own, or the address of one that is in no project yet. */
  sound?: { projectId: string; path: string } | { address: string } | undefined;
}

const frame = 'relative block max-h-44 w-full rounded-clip bg-sunk object-contain';
/**
 * Bytes, not characters: a text outside ASCII shows fewer than 400 letters.
 */
const EXCERPT = 400;

/** A thing's picture, its name and a line about it. Give it a `key`: it remembers what it has found out. */
export function MediaPeek({ children, peek }: { peek: Peek; children?: ReactNode }) {
  const { brand, film, icon, isOriginal, line, picture, piece, sound, text, title, video } = peek;
  // With reduced motion a film or a piece is passed over in favour of what comes later in the
  // order; a video is still shown, but does not start by itself.
  const still = useReducedMotion();
  // Holds addresses and not a mere flag, so that another `picture` gets its own try. One that
  // failed gives way to the sound, the text or the icon.
  const [failed, setFailed] = useState<string[]>([]);
  // Filled by a video or by an original picture, as in "1920 × 1080". A small copy leaves it
  // empty, since its dimensions are not those of the file.
  const [size, setSize] = useState('');
  const playable = usePlayableVideo(video);
  return (
    <div className="flex flex-col gap-1.5 text-tool">
      {brand ? (
        <span className={`${frame} grid h-20 place-items-center`}>
          <BrandThumb brand={brand} className="size-14 rounded-control text-title" />
        </span>
      ) : film && !still ? (
        <FilmPeek {...film} picture={picture} />
      ) : piece && !still ? (
        <PiecePeek name={piece} picture={picture} />
      ) : video && !playable.hasFailed ? (
        <video
          muted
          loop
          playsInline
          autoPlay={!still}
          preload="metadata"
          {...playable.video}
          poster={picture ?? playable.video.poster}
          onLoadedMetadata={({ currentTarget: one }) => setSize(`${one.videoWidth} × ${one.videoHeight}`)}
          className={frame}
        />
      ) : picture && !failed.includes(picture) ? (
        <img
          alt=""
          src={picture}
          onLoad={({ currentTarget: one }) => isOriginal && setSize(`${one.naturalWidth} × ${one.naturalHeight}`)}
          onError={() => setFailed([...failed, picture])}
          className={frame}
        />
      ) : sound ? (
        <span className={`${frame} h-16 px-2 py-3 text-accent-ink`}>
          {'address' in sound ? <HeldWave {...sound} /> : <SoundWave {...sound} />}
        </span>
      ) : text ? (
        <Excerpt address={text} />
      ) : (
        <span className={`${frame} grid h-20 place-items-center text-ink-3`}>
          <Icon name={icon} size={28} />
        </span>
      )}
      <div className="px-1 pb-0.5">
        <p className="font-strong wrap-anywhere">{title}</p>
        <p className="figures wrap-anywhere text-ink-2">{[line, size].filter(Boolean).join(' · ')}</p>
        {children}
      </div>
    </div>
  );
}

/** Milliseconds: whoever goes through a list by keys loads no film on the way. */
const REST = 350;

function PiecePeek({ name, picture }: { name: string; picture: string | undefined }) {
  // Only the type is imported at the top; the component itself arrives through the effect below.
  const [Piece, setPiece] = useState<typeof CatalogPiece>();
  // The picture covers the piece until this is 'ready'. On 'error' the piece is taken out and the
  // picture stays.
  const [status, setStatus] = useState<PieceStatus>('loading');
  useEffect(() => {
    let isOver = false;
    // The component is handed over inside a function, because a state setter would call a bare
    // function as an updater. A started import cannot be cancelled, so `isOver` drops a result
    // that comes after unmounting.
    const load = () =>
      import('../../player/CatalogPiece.tsx').then((read) => isOver || setPiece(() => read.CatalogPiece));
    const timer = setTimeout(() => void load(), REST);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, []);
  return (
    <span className={`${frame} aspect-video overflow-hidden`}>
      {Piece && status !== 'error' && <Piece name={name} onSettled={setStatus} />}
      {status !== 'ready' && picture && (
        <img alt="" src={picture} className="absolute inset-0 size-full object-cover" />
      )}
    </span>
  );
}

/** It plays by itself, without sound. Until it has its first picture, its poster stands there. */
function FilmPeek({ picture, projectId, scene }: NonNullable<Peek['film']> & { picture: string | undefined }) {
  // True once the delay is over and the player's module has loaded; before that the element is not
  // rendered.
  const [rests, setRests] = useState(false);
  const { src } = useFilmAddress(projectId, scene === undefined ? null : { path: scene });
  const player = useRef<PlayerElement>(null);
  useEffect(() => {
    let isOver = false;
    // Home does without the player until then.
    const load = () => import('../../player/playerElement.ts').then(() => isOver || setRests(true));
    const timer = setTimeout(() => void load(), REST);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, []);
  // The element is rendered only when both values are there, so whichever comes last, the ref is
  // already set when this runs. A new `src` starts playback again.
  useEffect(() => {
    if (rests && src) player.current?.play();
  }, [rests, src]);
  return (
    <span className={`${frame} aspect-video overflow-hidden`}>
      {rests && src && (
        <vantora-player
          ref={(element: HTMLElement | null) => void (player.current = element as PlayerElement | null)}
          src={src}
          muted
          loop
          assets-loading-ui="none"
          className="absolute inset-0"
        />
      )}
      {!rests && picture && <img alt="" src={picture} className="absolute inset-0 size-full object-contain" />}
    </span>
  );
}

/** Seconds for which one stroke at most is drawn. */
const BIN = 0.05;

function HeldWave({ address }: { address: string }) {
  const [levels, setLevels] = useState<SoundLevels>();
  useEffect(() => {
    const stop = new AbortController();
    // A decode that fails or is aborted is swallowed, and `levels` stays as it was.
    decodeSound(address, { signal: stop.signal }).then(
      ({ channels, sampleRate }) => {
        // Samples in one bin: at 48000 a second, 0.05 seconds make 2400.
        const length = Math.round(BIN * sampleRate);
        // The highest absolute value of any channel within one bin. `subarray` stops at the end of
        // the data, so the last bin may be shorter than the others.
        const loudest = (from: number) =>
          Math.max(...channels.map((channel) => Math.max(...channel.subarray(from, from + length).map(Math.abs))));
        // Rounded up to keep the remainder: 100000 samples at 2400 to a bin give 42 bins, the last
        // with 1600 samples. Without a channel there are none.
        const count = Math.ceil((channels[0]?.length ?? 0) / length);
        setLevels({ binSeconds: BIN, bins: Array.from({ length: count }, (_, bin) => loudest(bin * length)) });
      },
      () => undefined,
    );
    return () => stop.abort();
  }, [address]);
  return <LevelsWave levels={levels} />;
}

/**
 * Decodes the start of the first chunk alone. A refused answer or an empty body decodes to an
 * empty string, so the frame stands there without words.
 */
function Excerpt({ address }: { address: string }) {
  const [words, setWords] = useState('');
  useEffect(() => {
    const stop = new AbortController();
    // Its first piece is enough, however long it is.
    fetch(address, { signal: stop.signal })
      .then((answer) => (answer.ok ? answer.body?.getReader().read() : undefined))
      .then((piece) => setWords(new TextDecoder().decode(piece?.value?.subarray(0, EXCERPT))))
      .catch(() => setWords(''));
    return () => stop.abort();
  }, [address]);
  return <pre className={`${frame} h-24 overflow-hidden p-2 font-mono text-micro text-ink-2`}>{words}</pre>;
}

/**
 * Goes by the ending alone, in upper or lower case: "notes.MD" and "App.tsx" pass, "README" does
 * not.
 */
export const isReadable = (name: string): boolean =>
  /\.(?:txt|md|csv|json|srt|vtt|html?|css|[jt]sx?|ya?ml)$/i.test(name);
