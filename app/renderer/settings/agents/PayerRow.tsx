/*
 * Lets the person choose who pays for an agent and enter an API key where that choice needs one.
 * Both the select and the key form end in pay, which sends the choice to the desktop side and then
 * reads the agents again, so the row brings the new billing. The choice itself is not held here;
 * local state covers only the entry under way, the busy flag and the last failure.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useState } from 'react';
import { readAgents } from '../../composer/agents/agentChoice.ts';
import { payerWords } from '../../composer/agents/payers.ts';
import { failureSentence } from '../../frame/reports.ts';
import { SettingRow } from '../rows/SettingRow.tsx';

interface PayerRowProps {
  row: EngineRow;
  billing: NonNullable<EngineRow['billing']>;
}

/** Who pays for the agent's work. A key is kept sealed on this computer, and no page sees it again. */
export function PayerRow({ billing: { choice, choices, hasKey }, row: { id, label } }: PayerRowProps) {
  // True while “entered” is picked but no key has been sent yet. The select shows that pick
  // although billing still has the old choice.
  const [isEntering, setEntering] = useState(false);
  const [key, setKey] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  // Stands after the state hooks, since React needs the same hooks in the same order on each
  // render.
  if (!('setBilling' in desktop.agent)) return null;

  // The key is passed only from the form. From the select, entered stays undefined.
  async function pay(by: string, entered?: string) {
    setBusy(true);
    setFailure(undefined);
    try {
      const before = await desktop.agent.setBilling(id, by, entered);
      // On a null answer the entry stays open with the typed key in it. Otherwise the key is
      // dropped from state before the agents are read again.
      if (before !== null) {
        setEntering(false);
        setKey('');
        await readAgents();
      }
    } catch (reason) {
      setFailure(failureSentence(reason));
    }
    setBusy(false);
  }

  return (
    <>
      <SettingRow label="Paid by" hint={isEntering ? undefined : failure}>
        <Select
          label={`Who pays for ${label}`}
          value={isEntering ? 'entered' : choice}
          disabled={isBusy}
          options={choices.map((value) => ({ value, label: payerWords(value) }))}
          onChange={(by) => {
            // Picking “entered” with hasKey false gives true: the form opens and nothing is sent.
            // With hasKey true, or with another payer, it gives false: an open entry closes and
            // pay runs at once.
            const needsKey = by === 'entered' && !hasKey;
            setEntering(needsKey);
            if (!needsKey) void pay(by);
          }}
        />
      </SettingRow>
      {(isEntering || choice === 'entered') && (
        <form
          data-private
          className="pb-[13px]"
          onSubmit={(event) => {
            event.preventDefault();
            void pay('entered', key);
          }}
        >
          <Field
            type="password"
            label={hasKey ? `Another API key for ${label}` : `API key for ${label}`}
            autoFocus={isEntering}
            autoComplete="off"
            spellCheck={false}
            error={isEntering || key ? failure : undefined}
            value={key}
            suffix={
              <TextButton type="submit" disabled={isBusy || !key.trim()}>
                Use key
              </TextButton>
            }
            onChange={({ target }) => setKey(target.value)}
          />
        </form>
      )}
    </>
  );
}
