import { AgentPicker } from '../../chat/head/AgentPicker.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';
import { settingWords } from '../settingsTable.data.ts';
import { AccessRow } from './AccessRow.tsx';
import { ForgetGitRow } from './ForgetGitRow.tsx';
import { UnaskedRow } from './UnaskedRow.tsx';

export function AgentsPane() {
  return (
    <>
      <SettingRow setting="nextRequest">
        <div className="flex items-center gap-1">
          <AgentPicker project={null} />
        </div>
      </SettingRow>
      <AccessRow />
      {settingWords('requestsUnasked').isOn?.() && <UnaskedRow />}
      <ForgetGitRow />
    </>
  );
}
