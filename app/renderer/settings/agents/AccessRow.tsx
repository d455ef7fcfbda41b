/*
 * Reads the agents' access level once on mounting and lets the person change it, showing the new
 * choice before the bridge has confirmed it.
 */
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { useEffect, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';

type Access = 'auto' | 'full';
const choices: readonly { value: Access; label: string }[] = [
  { value: 'auto', label: 'Auto' },
  { value: 'full', label: 'Full access' },
];

/** How much the agents may do without asking. */
export function AccessRow() {
  // Null: it could not be read.
  const [access, setAccess] = useState<Access | null>();
  const [failure, setFailure] = useState<string>();
  useEffect(() => {
    // An answer that arrives after the row has gone is dropped.
    let isHere = true;
    desktop.agent.access().then(
      (read) => isHere && setAccess(read),
      () => isHere && setAccess(null),
    );
    return () => void (isHere = false);
  }, []);

  async function choose(wanted: Access) {
    const before = access;
    setAccess(wanted);
    setFailure(undefined);
    try {
      // The answer has the last word over the choice shown early; a nullish one brings back the
      // previous value, as a failure does.
      setAccess((await desktop.agent.setAccess(wanted)) ?? before);
    } catch {
      setAccess(before);
      setFailure('Could not change this setting. Try again.');
    }
  }

  // Undefined means still reading and holds the space with an empty box. Null shows the control
  // with nothing selected, so a choice can still be made.
  const unreadable = access === null ? 'Could not read this setting. Choose one to set it anew.' : undefined;
  return (
    <SettingRow setting="agentAccess" hint={failure ?? unreadable}>
      {access === undefined ? (
        <span className="h-control w-[200px]" />
      ) : (
        <Segmented
          label="Agent access"
          value={access ?? undefined}
          options={choices}
          onChange={(wanted) => void choose(wanted)}
          className="w-[200px]"
        />
      )}
    </SettingRow>
  );
}
