import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect, useState } from 'react';
import { track } from '../../frame/reports.ts';
import { usePress } from '../usePress.ts';

/** A remark of the app on a run. */
export function RunNote({ text }: { text: string | undefined }) {
  if (!text) return null;
  return (
    <p data-run-notice className="text-tool text-ink-3">
      {text}
    </p>
  );
}

/** The agent was kept from something; the person can let it work without asking. */
export function AccessNote({ offers, text }: { text: string; offers: boolean }) {
  const [saved, setSaved] = useState(false);
  const { press } = usePress();
  useEffect(() => {
    if (offers) track('access_card:shown');
  }, [offers]);
  async function save() {
    if ((await desktop.agent.setAccess('full')) !== 'full') return;
    track('access_card:saved');
    setSaved(true);
  }
  return (
    <p data-access-note className="text-tool text-ink-3">
      {text} {offers && !saved && <TextButton onClick={() => press(save)}>Use Full access</TextButton>}
    </p>
  );
}
