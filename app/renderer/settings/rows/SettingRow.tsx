import { classNames } from '@vantora/kit/classNames.ts';
import type { ReactNode } from 'react';
import { settingWords, type SettingKey } from '../settingsTable.data.ts';

interface SettingRowProps {
  /** Gives label and hint, and lets the search find the row. */
  setting?: SettingKey;
  label?: string;
  /** Also what went wrong. */
  hint?: ReactNode;
  /** The control that the label belongs to. */
  htmlFor?: string;
  /** The control stands below the words. */
  stacked?: boolean;
  /** The words tell who the person is: no recording of the page shows them. */
  masked?: boolean;
  children?: ReactNode;
}

export function SettingRow({ setting, htmlFor, stacked, masked, children, ...own }: SettingRowProps) {
  const words = setting && settingWords(setting);
  const label = own.label ?? words?.label;
  const hint = own.hint ?? words?.hint;
  return (
    <div
      data-setting={setting}
      className={classNames('border-t border-line py-[13px]', stacked ? 'grid gap-2.5' : 'flex items-center gap-6')}
    >
      <div data-private={masked || undefined} className="min-w-0 flex-1">
        {htmlFor ? (
          <label htmlFor={htmlFor} className="block font-strong">
            {label}
          </label>
        ) : (
          <div className="font-strong">{label}</div>
        )}
        {hint && (
          <div role="status" className="max-w-[44ch] text-read whitespace-pre-line text-ink-2">
            {hint}
          </div>
        )}
      </div>
      {children}
    </div>
  );
}
