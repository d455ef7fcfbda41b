import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { failureText } from '@vantora/kit/failureText.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';
import { SettingRow } from '../rows/SettingRow.tsx';
import { settingWords } from '../settingsTable.data.ts';

/** Not there where the browser fetches updates: the person installs those. */
export function AutomaticRow() {
  const [isOn, setOn] = useState<boolean | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    desktop.update.auto().then(setOn, (reason: unknown) => noteError(reason, 'update'));
  }, []);
  if (isOn === null) return null;

  async function save(wanted: boolean) {
    setBusy(true);
    setFailure(undefined);
    try {
      await desktop.update.setAuto(wanted);
      setOn(wanted);
    } catch (reason) {
      setFailure(failureText(reason, 'Could not save this setting. Try again.'));
    }
    setBusy(false);
  }
  return (
    <SettingRow setting="automaticUpdates" hint={failure}>
      <Switch
        label={settingWords('automaticUpdates').label}
        checked={isOn}
        disabled={isBusy}
        onCommit={(wanted) => void save(wanted)}
      />
    </SettingRow>
  );
}
