/*
 * Lays out one setting as label, control and note; the caller decides whether it counts as
 * changed, since nothing is compared here, and an empty note draws nothing.
 */
import type { ReactNode } from 'react';

interface SettingFieldProps {
  label: string;
  note?: string | undefined;
  /** It differs from what the episode was made with. */
  changed: boolean;
  children: ReactNode;
}

export const Changed = () => <span className="ml-2 text-accent-ink">Changed</span>;

export function SettingField({ changed, children, label, note }: SettingFieldProps) {
  return (
    <div className="mb-3">
      <p className="mb-1.5">
        <b className="font-strong">{label}</b>
        {changed && <Changed />}
      </p>
      {children}
      {note && <p className="mt-[5px] text-ink-3">{note}</p>}
    </div>
  );
}
