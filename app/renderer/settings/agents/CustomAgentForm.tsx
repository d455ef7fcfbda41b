/*
 * Collects a name, a command and arguments and asks the desktop side to add them as an agent. An
 * answer that is not ok and a thrown failure end up in the same refusal text, and what was typed
 * stays for another try. Success closes the form through onClose.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { useState } from 'react';
import { changeAgents } from '../../composer/agents/agentChoice.ts';
import { failureSentence } from '../../frame/reports.ts';

/**
 * The const assertion keeps each name a literal type, which lets typed[name] be checked against
 * the form's state. The order here is the order on screen, and the first field takes the focus.
 */
const fields = [
  { name: 'label', label: 'Name', placeholder: 'My agent' },
  { name: 'command', label: 'Command', placeholder: 'my-agent, or its full path' },
  { name: 'args', label: 'Arguments', placeholder: '--print' },
] as const;

/**
 * Its keys must match the names above, for the whole object is what addCustom receives.
 */
const empty = { label: '', command: '', args: '' };

/** Any program that reads a request and answers in words. */
export function CustomAgentForm({ onClose }: { onClose: () => void }) {
  const [typed, setTyped] = useState(empty);
  const [isAdding, setAdding] = useState(false);
  const [refusal, setRefusal] = useState<string>();

  // Clears the old refusal before trying, so a message seen afterwards belongs to this try.
  async function add() {
    setAdding(true);
    setRefusal(undefined);
    try {
      const answer = await desktop.agent.addCustom(typed);
      if (answer.ok) {
        // The agent has already been added by now, so changeAgents gets an empty task. The form
        // stays busy until that has settled.
        await changeAgents(async () => {});
        // Leaves without resetting isAdding, because the list takes the form away on close. Only a
        // refused or failed try reaches the reset below, which frees the button again.
        return onClose();
      }
      setRefusal(answer.reason);
    } catch (failure) {
      setRefusal(failureSentence(failure));
    }
    setAdding(false);
  }

  return (
    <form
      data-private
      aria-label="Add a custom agent"
      className="grid gap-3"
      onKeyDown={(event) => {
        // Escape closes the form from any of its fields, and the default is prevented. Other keys
        // pass through untouched.
        if (event.key !== 'Escape') return;
        event.preventDefault();
        onClose();
      }}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void add();
      }}
    >
      <div className="grid grid-cols-3 gap-3">
        {fields.map(({ label, name, placeholder }, place) => (
          <Field
            key={name}
            label={label}
            placeholder={placeholder}
            autoFocus={place === 0}
            autoCapitalize="off"
            autoCorrect="off"
            autoComplete="off"
            spellCheck={false}
            aria-invalid={(name === 'command' && refusal !== undefined) || undefined}
            value={typed[name]}
            onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
          />
        ))}
      </div>
      {refusal && (
        <p role="alert" className="text-read text-failed">
          {refusal}
        </p>
      )}
      <div className="flex gap-2">
        <Button type="submit" kind="solid" disabled={isAdding || !typed.label.trim() || !typed.command.trim()}>
          {isAdding ? 'Adding…' : 'Add agent'}
        </Button>
        <Button onClick={onClose}>Cancel</Button>
      </div>
    </form>
  );
}
