import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { failureText } from '@vantora/kit/failureText.ts';
import { useEffect, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';
import { settingWords } from '../settingsTable.data.ts';

/** Whether requests of connected outside agents run at once. */
export function UnaskedRow() {
  const [isOn, setOn] = useState<boolean>();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    let isHere = true;
    desktop.agent.requestsUnasked().then(
      (read) => isHere && setOn(read),
      // It stays off and locked.
      (reason: unknown) => console.warn('[settings]', reason),
    );
    return () => void (isHere = false);
  }, []);

  async function save(wanted: boolean) {
    setBusy(true);
    setFailure(undefined);
    try {
      setOn(await desktop.agent.setRequestsUnasked(wanted));
    } catch (reason) {
      setFailure(failureText(reason, 'Could not save this setting. Try again.'));
    }
    setBusy(false);
  }

  return (
    <SettingRow setting="requestsUnasked" hint={failure}>
      <Switch
        label={settingWords('requestsUnasked').label}
        checked={isOn === true}
        disabled={isOn === undefined || isBusy}
        onCommit={(wanted) => void save(wanted)}
      />
    </SettingRow>
  );
}
