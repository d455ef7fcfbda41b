/*
 * Builds the arguments with which FFmpeg turns a stretch of a stream into a finished clip in one
 * run. The layout's chains end in `[s]`; that picture is split into pieces, each is trimmed, and
 * they are joined again in playing order. The sound goes through the same pieces with the same
 * lengths, which keeps it in step with the picture. Input, graph and mapping have to agree on
 * whether there is sound.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { clipFrame, flashSeconds, framesPerSecond, freezeSeconds, sampleRate } from './clipFrame.ts';
import type { ClipLayout } from './clipLayout.ts';

/** `at`: the peak, from the clip's start. `teaserLen`: 0 for none. */
interface ClipEdit {
  /**
   * Counted from the start of the cut, not of the file.
   */
  at: Seconds;
  teaserLen: Seconds;
}

interface Cut {
  file: string;
  start: Seconds;
  duration: Seconds;
  layout: ClipLayout;
  /** The output. */
  out: string;
  /** Nothing: the moment as it was. */
  edit: ClipEdit | null;
  /**
   * Left out, it means yes. A file without sound needs false, as the graph would otherwise ask for
   * an audio stream that is not there.
   */
  hasAudio?: boolean;
  /** While the person is live the game needs the machine. */
  threads?: number;
}

/**
 * The teaser, the part up to the peak and the rest. The letter also ends the labels of the piece
 * in the graph, such as `[sp]`, `[vp]` and `[xp]`.
 */
interface Piece {
  name: 't' | 'p' | 'r';
  from: Seconds;
  to?: Seconds;
  freezes?: true;
}

/**
 * Pieces no longer than this are left out; at 30 frames a second it is a frame and a half.
 */
const shortest: Seconds = 0.05;
/**
 * The noise swells for 0.25 s and fades for as long, so with this lead it is loudest just as the
 * flash begins.
 */
const whooshLead: Seconds = 0.25;
const whoosh = [
  `anoisesrc=r=${sampleRate}:d=0.5:c=pink:a=0.35`,
  'bandpass=f=1400:width_type=h:w=1800',
  'afade=t=in:d=0.25',
  'afade=t=out:st=0.25:d=0.25',
  'aformat=sample_fmts=fltp:channel_layouts=stereo',
].join(',');
/** The teaser and the whoosh come on top of what was loud already. */
const finalSound = 'alimiter=limit=0.95:level=disabled';

export function cutArguments(cut: Cut): string[] {
  const { duration, file, hasAudio = true, out, start, threads } = cut;
  // Given twice, for decoding before the input and for encoding before the output; the filters
  // have an option of their own.
  const few = threads === undefined ? [] : ['-threads', String(threads)];
  return [
    ...(threads === undefined ? [] : ['-filter_complex_threads', String(threads)]),
    ...fileInput(file, ...few, '-ss', decimal(start), '-t', decimal(duration)),
    ...['-filter_complex', graphOf(cut), '-map', '[v]', ...(hasAudio ? ['-map', '[a]'] : [])],
    ...['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-preset', 'veryfast', '-crf', '20', ...few],
    ...(hasAudio ? ['-c:a', 'aac', '-b:a', '160k'] : []),
    ...['-movflags', '+faststart', out],
  ];
}

/** A teaser, a flash, then the clip, which stands still for a moment at its peak. */
function graphOf({ duration, edit, hasAudio = true, layout }: Cut): string {
  const last = `${finalSound},aresample=${sampleRate}[a]`;
  const pieces = edit ? piecesOf(edit, duration) : [];
  // Without an edit, or with no piece long enough, everything passes through whole. `null` only
  // renames the picture to the label that is mapped.
  if (!pieces.length) return [...layout.chains, '[s]null[v]', ...(hasAudio ? [`[0:a:0]${last}`] : [])].join(';');

  const names = pieces.map(({ name }) => name);
  const hasTeaser = names[0] === 't';
  const { height, width } = clipFrame;
  const chains = [
    ...layout.chains,
    `[s]split=${names.length}${names.map((name) => `[s${name}]`).join('')}`,
    ...pieces.map((piece) => {
      const freeze = piece.freezes ? `,tpad=stop_mode=clone:stop_duration=${freezeSeconds}` : '';
      // Each piece starts again at time 0, since concat puts them one behind the other by their
      // own lengths.
      return `[s${piece.name}]trim=${rangeOf(piece)},setpts=PTS-STARTPTS${freeze}[v${piece.name}]`;
    }),
  ];
  // Has the size, pixel format and pixel shape of the other pieces, because concat takes only
  // pictures that match.
  if (hasTeaser)
    chains.push(`color=white:s=${width}x${height}:r=${framesPerSecond}:d=${flashSeconds},format=yuv420p,setsar=1[vf]`);
  const order = names.flatMap((name) => (name === 't' ? ['t', 'f'] : [name]));
  if (!hasAudio) {
    const pictures = order.map((name) => `[v${name}]`).join('');
    return [...chains, `${pictures}concat=n=${order.length}:v=1:a=0[v]`].join(';');
  }

  chains.push(
    `[0:a:0]aresample=${sampleRate},aformat=sample_fmts=fltp:channel_layouts=stereo,asplit=${names.length}${names.map((name) => `[a${name}]`).join('')}`,
    ...pieces.map((piece) => {
      // `apad` adds silence without end, so `atrim` has to stop it: a peak at 3 s gives 3.4 s, as
      // long as the picture with its freeze.
      const freeze = piece.freezes ? `,apad,atrim=end=${decimal(piece.to! - piece.from + freezeSeconds)}` : '';
      return `[a${piece.name}]atrim=${rangeOf(piece)},asetpts=PTS-STARTPTS${freeze}[x${piece.name}]`;
    }),
  );
  if (hasTeaser) chains.push(`anullsrc=r=${sampleRate}:cl=stereo,atrim=end=${flashSeconds},asetpts=PTS-STARTPTS[xf]`);
  const both = order.map((name) => `[v${name}][x${name}]`).join('');
  chains.push(`${both}concat=n=${order.length}:v=1:a=1[v][j]`);
  if (hasTeaser) {
    // A teaser of 2.5 s delays the whoosh by 2250 ms. The value stands twice, once for each stereo
    // channel.
    const ms = Math.round((edit!.teaserLen - whooshLead) * 1000);
    chains.push(`${whoosh}[w]`, `[w]adelay=${ms}|${ms}[wd]`, `[j][wd]${mixOf(2, 'first')}[m]`);
  } else chains.push('[j]anull[m]');
  return [...chains, `[m]${last}`].join(';');
}

/**
 * With a peak at 3 of 12 s and a teaser of 2.5, the pieces are 0.5 to 3, 0 to 3, and 3 to the end.
 * The teaser has to come first: the graph looks for it there.
 */
function piecesOf({ at, teaserLen }: ClipEdit, duration: Seconds): Piece[] {
  const pieces: Piece[] = [];
  if (teaserLen > 0) pieces.push({ name: 't', from: at - teaserLen, to: at });
  if (at > shortest) pieces.push({ name: 'p', from: 0, to: at, freezes: true });
  if (duration - at > shortest) pieces.push({ name: 'r', from: at });
  return pieces;
}

const rangeOf = ({ from, to }: Piece) => `start=${decimal(from)}${to === undefined ? '' : `:end=${decimal(to)}`}`;

/** FFmpeg does not read "1e-7". */
const decimal = (value: number) => String(Number(Math.max(0, value).toFixed(3)));
