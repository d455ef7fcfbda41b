import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { failureText } from '@vantora/kit/failureText.ts';
import { useEffect, useState } from 'react';
import { settingWords, type SettingKey } from '../settingsTable.data.ts';
import { SettingRow } from './SettingRow.tsx';

interface SavedSwitchRowProps {
  setting: SettingKey;
  /** The same function each time. Null: this copy of the app has no such setting. */
  read: () => Promise<boolean | null>;
  /** Answers what holds now: the person may have been asked, and refused. */
  save: (wanted: boolean) => Promise<boolean>;
}

/** A switch that the main process keeps. One that cannot be read stays off and locked. */
export function SavedSwitchRow({ read, save, setting }: SavedSwitchRowProps) {
  const [isOn, setOn] = useState<boolean | null>(null);
  const [isLocked, setLocked] = useState(false);
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    read().then(setOn, (reason: unknown) => {
      console.warn('[settings]', reason);
      setLocked(true);
      setOn(false);
    });
  }, [read]);
  if (isOn === null) return null;

  async function change(wanted: boolean) {
    setLocked(true);
    setFailure(undefined);
    try {
      setOn(await save(wanted));
    } catch (reason) {
      setFailure(failureText(reason, 'Could not save this setting. Try again.'));
    }
    setLocked(false);
  }
  return (
    <SettingRow setting={setting} hint={failure}>
      <Switch
        label={settingWords(setting).label}
        checked={isOn}
        disabled={isLocked}
        onCommit={(wanted) => void change(wanted)}
      />
    </SettingRow>
  );
}
