/*
 * Renders twelve decorative shapes in the colours of the example brands. They all start in the top
 * left corner with opacity 0, so they stay unseen until something outside React places them.
 * startIdleLoop finds them by `data-idle-piece`, measures them, and uses their order in the
 * document as their index.
 */
import { inkOn } from '../colour.ts';
import { exampleLooks } from './exampleLooks.data.ts';

/**
 * Taken by position, so reordering exampleLooks would recolour the pieces without any error.
 */
const [ferry, kiln, record, night] = exampleLooks;

interface IdlePiece {
  kind: 'frame' | 'type' | 'tile' | 'chip';
  /**
   * The width in pixels. A frame is 16:9, so 132 wide makes 74.25 high; the other kinds are as
   * high as they are wide.
   */
  size: number;
  color: string;
  letter?: string;
}

const pieces: IdlePiece[] = [
  { kind: 'frame', size: 132, color: ferry.main },
  { kind: 'chip', size: 44, color: ferry.second },
  { kind: 'type', size: 72, color: kiln.second },
  { kind: 'tile', size: 76, color: record.main, letter: 'B' },
  { kind: 'chip', size: 36, color: kiln.main },
  { kind: 'frame', size: 112, color: record.second },
  { kind: 'tile', size: 64, color: ferry.second, letter: 'H' },
  { kind: 'chip', size: 52, color: night.second },
  { kind: 'type', size: 64, color: night.main },
  { kind: 'chip', size: 40, color: record.main },
  { kind: 'frame', size: 124, color: night.main },
  { kind: 'tile', size: 70, color: kiln.main, letter: 'K' },
];

/** Samples of what a brand is made of; they are moved past React. */
export function IdlePieces() {
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 -z-1">
      {pieces.map((piece, place) => (
        <Piece key={place} {...piece} />
      ))}
    </div>
  );
}

const looks = {
  frame: 'rounded-panel',
  type: 'grid place-items-center rounded-panel text-[30px] font-strong',
  tile: 'grid place-items-center rounded-[26%] cut-wide text-[38px]',
  chip: 'rounded-full',
};

function Piece({ color, kind, letter, size }: IdlePiece) {
  // Serves twice: as the colour of the piece's own text, and as the ground of a frame's label,
  // whose letters take the piece's colour in turn.
  const ink = inkOn(color);
  return (
    <span
      data-idle-piece
      className={`absolute top-0 left-0 opacity-0 ${looks[kind]}`}
      style={{ width: size, height: kind === 'frame' ? (size * 9) / 16 : size, backgroundColor: color, color: ink }}
    >
      {kind === 'frame' && (
        <span
          className="absolute bottom-1.5 left-1.5 rounded-clip px-1 text-[9px] leading-3.5 whitespace-nowrap"
          style={{ backgroundColor: ink, color }}
        >
          Your brand
        </span>
      )}
      {kind === 'type' && 'Aa'}
      {letter}
    </span>
  );
}
