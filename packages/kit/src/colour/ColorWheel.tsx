/*
 * Creates the wheel state once and gives the same object to the disc and the fields, so a change
 * made in one shows in the other at once.
 */
import { ColorFields } from './ColorFields.tsx';
import { ColorWheelDisc } from './ColorWheelDisc.tsx';
import { useColorWheel } from './useColorWheel.ts';

interface ColorWheelProps {
  /** "#" and six hexadecimal digits, in and out. */
  color: string;
  onChange: (color: string) => void;
}

/** Chooses any colour. */
export function ColorWheel({ color, onChange }: ColorWheelProps) {
  const wheel = useColorWheel(color, onChange);
  return (
    <div className="flex w-[168px] flex-col gap-3">
      <ColorWheelDisc wheel={wheel} />
      <ColorFields wheel={wheel} />
    </div>
  );
}
