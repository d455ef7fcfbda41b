/*
 * Shows a row with one button that lets the desktop side forget its remembered git folders, and
 * tells the outcome in place of the row's usual hint.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';

export function ForgetGitRow() {
  const [isBusy, setBusy] = useState(false);
  // Undefined until the first try has ended, and so long the row falls back to the hint from the
  // table.
  const [told, setTold] = useState<string>();

  async function forget() {
    setBusy(true);
    try {
      const { forgotten } = await desktop.agent.forgetGitFolders();
      // 0 gives "There were none.", 1 gives "Forgot 1 folder.", 3 gives "Forgot 3 folders."
      setTold(forgotten === 0 ? 'There were none.' : `Forgot ${forgotten} ${forgotten === 1 ? 'folder' : 'folders'}.`);
    } catch {
      setTold('Could not forget them. Try again.');
    }
    // Stands after both branches, so the button can be pressed again after a failure too.
    setBusy(false);
  }

  return (
    <SettingRow setting="forgetGit" hint={told}>
      <Button kind="line" disabled={isBusy} onClick={() => void forget()}>
        {isBusy ? 'Forgetting…' : 'Forget all'}
      </Button>
    </SettingRow>
  );
}
