/*
 * Shows a name's initials in a round badge, hidden from screen readers, which would otherwise read
 * out bare letters.
 */
import { initials } from './initials.ts';

export function Avatar({ name, small = false }: { name: string; small?: boolean }) {
  const size = small ? 'size-[18px] text-[8px]' : 'size-6 text-[10px]';
  return (
    <span
      aria-hidden
      className={`grid flex-none place-items-center rounded-full bg-press leading-none font-title ${size}`}
    >
      {initials(name)}
    </span>
  );
}
