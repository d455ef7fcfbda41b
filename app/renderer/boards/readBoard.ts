import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';

/** The plan of a film in pictures: a film page of its own, with a clip for each picture. */
export const BOARD = 'boards/storyboard.html';

export interface BoardFrame {
  number: number;
  title: string;
  start: Seconds;
  seconds: Seconds;
  /** As its file says it: whoever has another one has another picture. Empty until it is sketched. */
  markup: string;
}

export interface Board extends Size {
  frames: BoardFrame[];
}

/** How long a picture stands that says nothing of it. */
const USUAL_SECONDS = 2;

/** Read in a document in which nothing runs or loads. */
export function readBoard(html: string): Board {
  const page = new DOMParser().parseFromString(html, 'text/html');
  const root = page.querySelector(`[${names.compositionId}]`) ?? page.body;
  const side = (name: string, usual: number) => Number(root.getAttribute(name)) || usual;
  const clips = [...root.querySelectorAll(`[${names.start}]:not(audio)`)].filter(
    (clip) => clip !== root && clip.parentElement?.closest(`[${names.start}]`) === root.closest(`[${names.start}]`),
  );
  const frames = clips
    .map((clip) => {
      const { duration, start } = readClipTiming(clip);
      const label = clip.getAttribute(names.label) ?? '';
      return { start: start ?? 0, seconds: duration ?? USUAL_SECONDS, label, markup: clip.innerHTML.trim() };
    })
    .toSorted((one, other) => one.start - other.start)
    // They are numbered by where they stand, whatever their names begin with.
    .map(({ label, ...frame }, place) => ({
      ...frame,
      number: place + 1,
      title: label.replace(/^\d+[.:]?(\s+|$)/, ''),
    }));
  return { frames, width: side(names.width, 1920), height: side(names.height, 1080) };
}

/** For buttons and lines: "Frame 2: The gate". */
export const frameName = ({ number, title }: Pick<BoardFrame, 'number' | 'title'>): string =>
  title ? `Frame ${number}: ${title}` : `Frame ${number}`;
