import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { showCombo } from '../keys/showCombo.ts';

interface GestureRecordButtonProps {
  recording: boolean;
  /** Seconds; unknown before the first movement. */
  duration?: number | undefined;
  /** The combination of the `record` action in the person's key map. */
  combo: string;
  onToggle: () => void;
  /** Counts the use: what kind of control, and its label. */
  onTrack?: ((kind: 'button', label: string) => void) | undefined;
}

/** Starts and ends the recording of a pointer gesture. What had the focus keeps it, since its keys steer the gesture. */
export function GestureRecordButton({ recording, duration = 0, combo, onToggle, onTrack }: GestureRecordButtonProps) {
  const key = showCombo(combo);
  return (
    <button
      type="button"
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => {
        onTrack?.('button', 'Gesture recording');
        onToggle();
      }}
      className={classNames(
        'figures flex min-h-control w-full items-center justify-center gap-1.5 rounded-control px-3 py-1 text-tool font-strong transition-colors',
        recording ? 'bg-failed-soft text-failed motion-safe:animate-beat' : 'bg-sunk text-ink hover:bg-press',
      )}
    >
      <Icon name={recording ? 'stop' : 'record'} size={13} />
      {recording
        ? `Stop recording ${duration.toFixed(1)}s -- press ${key}`
        : `Record gesture (${key}) -- move pointer to capture motion`}
    </button>
  );
}
