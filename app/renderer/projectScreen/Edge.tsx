import { followPointer } from '@vantora/kit/controls/followPointer.ts';

interface EdgeProps {
  label: string;
  /** Where the panel lies that it sizes. */
  panel: 'left' | 'right' | 'below';
  /** Pixels. */
  size: number;
  least?: number;
  most?: number;
  /** Null: the usual size. */
  onSize: (size: number | null) => void;
}

const STEP = 16;
const ways = {
  left: { keys: ['ArrowRight', 'ArrowLeft'], grown: ({ x }) => x },
  right: { keys: ['ArrowLeft', 'ArrowRight'], grown: ({ x }) => -x },
  below: { keys: ['ArrowUp', 'ArrowDown'], grown: ({ y }) => -y },
} satisfies Record<
  string,
  { keys: [grow: string, shrink: string]; grown: (moved: { x: number; y: number }) => number }
>;

/** Between the film and a panel: drawn, it gives one of them more room; a double press brings the usual size back. */
export function Edge({ label, panel, size, least, most, onSize }: EdgeProps) {
  const { keys, grown } = ways[panel];
  /** The window may hold a panel narrower than the person has drawn it: that size is kept for a wider window. */
  const change = (wanted: number) => {
    if (most === undefined) onSize(wanted);
    else if (size < most || wanted < size) onSize(Math.min(wanted, most));
  };
  const place = panel === 'below' ? '-my-1 h-2 cursor-row-resize' : '-mx-1 w-2 cursor-col-resize';
  return (
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={panel === 'below' ? 'horizontal' : 'vertical'}
      aria-valuenow={size}
      aria-valuemin={least}
      aria-valuemax={most}
      className={`relative z-8 flex-none touch-none rounded-full ${place}`}
      onDoubleClick={() => onSize(null)}
      onKeyDown={(event) => {
        if (!keys.some((key) => key === event.key)) return;
        event.preventDefault();
        change(size + (event.key === keys[0] ? STEP : -STEP));
      }}
      onPointerDown={(press) => {
        if (press.button !== 0) return;
        followPointer(press, { onMove: (moved) => change(size + grown(moved)), onEnd: (kept) => kept || onSize(size) });
      }}
    />
  );
}
